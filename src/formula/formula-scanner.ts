// Walks through formula text for everything that rewrites it. Strings, quoted sheet
// names and table references are stepped over whole, whatever they hold; names,
// numbers and cells are met as whole words, never a piece of a longer one. Each
// character is looked at a bounded number of times, so hostile text costs no more.

import { sheetIdentifierSource } from "./identifiers";
import { structuredReference } from "./table-references";
import type { StructuredReference } from "./types";

/** The position after a quoted run, in which a doubled quote stands for one. Undefined when it never closes. */
export function quotedEnd(text: string, start: number): number | undefined {
  const quote = text[start]!;
  for (let at = text.indexOf(quote, start + 1); at >= 0; at = text.indexOf(quote, at + 2))
    if (text[at + 1] !== quote) return at + 1;
  return undefined;
}

const letterOrNumber = /[\p{L}\p{N}]/u;

/**
 * The end of the word that starts here: letters and numbers of every script, "_",
 * ".", "$" and backslashes. The same position when there is none.
 */
export function wordEnd(text: string, start: number): number {
  let at = start;
  while (at < text.length) {
    const code = text.charCodeAt(at);
    if (code < 128) {
      if (!isAsciiWordCode(code)) break;
      at++;
    } else {
      const character = String.fromCodePoint(text.codePointAt(at)!);
      if (!letterOrNumber.test(character)) break;
      at += character.length;
    }
  }
  return at;
}

function isAsciiWordCode(code: number): boolean {
  return (
    (code >= 97 && code <= 122) || // a to z
    (code >= 65 && code <= 90) ||
    (code >= 48 && code <= 57) ||
    code === 95 || // _
    code === 46 || // .
    code === 36 || // $
    code === 92 // backslash
  );
}

const space = /\s/;

/** The next character after white space. */
export function skipSpace(text: string, start: number): number {
  let at = start;
  while (at < text.length) {
    const code = text.charCodeAt(at);
    if (code !== 32 && ((code > 32 && code < 160) || !space.test(text[at]!))) break;
    at++;
  }
  return at;
}

const plainSheetName = new RegExp(`${sheetIdentifierSource}(?=!)`, "uy");

/**
 * The sheet name before a reference, read without its quotes, and the position after
 * its "!". A bare "!" gives the empty name.
 */
export function sheetQualifier(
  text: string,
  start: number,
): { sheet: string; end: number } | undefined {
  if (text[start] === "!") return { sheet: "", end: start + 1 };
  if (text[start] === "'") {
    const end = quotedEnd(text, start);
    if (!end || end === start + 2 || text[end] !== "!") return undefined;
    return { sheet: text.slice(start + 1, end - 1).replaceAll("''", "'"), end: end + 1 };
  }
  plainSheetName.lastIndex = start;
  const sheet = plainSheetName.exec(text)?.[0];
  return sheet === undefined ? undefined : { sheet, end: start + sheet.length + 1 };
}

/** A sheet name as formulas write it, always quoted. */
export function quotedSheet(name: string): string {
  return `'${name.replaceAll("'", "''")}'!`;
}

/** The text that takes the place of everything up to `end`. */
export type Replacement = { end: number; text: string };

type FormulaRewriter = {
  /** Offers a word outside strings, sheet names and table references. Nothing leaves it as it is. */
  word?: (start: number, end: number) => Replacement | undefined;
  /** Offers the sheet before a "!". What follows it is offered next, unless it is replaced too. */
  sheet?: (sheet: string, start: number, end: number) => Replacement | undefined;
  /** Offers a table reference. */
  table?: (reference: StructuredReference, start: number) => string | undefined;
  /** Gives an error for a quote that never closes; otherwise the rest is taken as quoted. */
  unclosedQuote?: () => Error;
  /**
   * Brackets are usually table references, and a lone one is an ordinary character.
   * In R1C1 text they are also offsets: words come first, and any other bracket
   * hides all up to the one that closes it. Without that one it is this error.
   */
  nestedBrackets?: () => Error;
};

/** Copies a formula, with its words and table references replaced as the rewriter says. */
export function rewriteFormula(formula: string, rewriter: FormulaRewriter): string {
  let output = "";
  let copied = 0;
  let at = 0;

  function replace({ end, text }: Replacement) {
    output += formula.slice(copied, at) + text;
    copied = at = end;
  }

  while (at < formula.length) {
    const character = formula[at];
    const qualifier = rewriter.sheet && sheetQualifier(formula, at);
    if (qualifier?.sheet) {
      const replacement = rewriter.sheet!(qualifier.sheet, at, qualifier.end);
      if (replacement) replace(replacement);
      else at = qualifier.end;
      continue;
    }
    if (character === '"' || character === "'") {
      const end = quotedEnd(formula, at);
      if (end === undefined && rewriter.unclosedQuote) throw rewriter.unclosedQuote();
      at = end ?? formula.length;
      continue;
    }

    const end = wordEnd(formula, at);
    if (formula[end] === "[" && !rewriter.nestedBrackets) {
      const reference = structuredReference(formula, at);
      if (reference) {
        const text = rewriter.table?.(reference, at);
        if (text === undefined) at += reference.length;
        else replace({ end: at + reference.length, text });
      } else at = end + 1;
      continue;
    }

    const replacement = end > at ? rewriter.word?.(at, end) : undefined;
    if (replacement) replace(replacement);
    else if (end > at) at = end;
    else if (character === "[" && rewriter.nestedBrackets)
      at = bracketEnd(formula, at, rewriter.nestedBrackets);
    else at++;
  }
  return output + formula.slice(copied);
}

function bracketEnd(text: string, start: number, unclosed: () => Error): number {
  let depth = 0;
  for (let at = start; at < text.length; at++) {
    if (text[at] === "[") depth++;
    if (text[at] === "]" && --depth === 0) return at + 1;
  }
  throw unclosed();
}
