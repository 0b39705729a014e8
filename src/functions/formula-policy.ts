// The gate for every formula that enters or leaves a workbook: only known worksheet
// functions, nothing that reaches outside the workbook, a bounded length. Whatever
// passes may still be nonsense; the parser and the calculation find that out.

import { withoutFilePrefix } from "../formula/identifiers";
import { isFormulaName } from "./families";
import { quotedEnd, rewriteFormula, skipSpace, wordEnd } from "../formula/formula-scanner";
import { writtenTree } from "../formula/formula-tree";
import { structuredReference } from "../formula/table-references";
import type { FormulaAstNode } from "../formula/types";

export const longestFormula = 8_192; // UTF-16 code units without "="

/** Imports look at the same formula several times. */
let latest: { formula: string; tree: FormulaAstNode } | undefined;

/** Parses a formula, with or without "=", that the policy accepts. Throws a sentence for any other. */
export function checkedTree(formula: string): FormulaAstNode {
  if (latest?.formula !== formula)
    latest = { formula, tree: writtenTree(safeZezavavFormula(formula)) };
  return latest.tree;
}

/** Gives the formula without its "=", or throws a sentence that says why it is refused. */
export function safeZezavavFormula(formula: string): string {
  const text = String(formula).replace(/^=/, "");
  if (text === "" || text.length > longestFormula || /[\0-\x1f]/.test(text))
    throw new Error("Invalid formula text.");
  const masked = maskQuotesAndTables(text);
  if (outsideReference.test(masked.text)) throw outsideError();
  checkCalls(text, masked);
  return text;
}

const outsideReference = /[[\]|]|(?:https?|file):|\\\\/i;
const outsideSheetName = /[[\]:\\/]/;

function outsideError() {
  return new Error("External references and links are not allowed in formulas.");
}

const maskedTable = "TamwickTableReference";

/** The formula with spaces for quoted text and one word for each table reference. */
type MaskedFormula = {
  text: string;
  tables: { masked: number; original: number }[]; // where each one ends in both texts
};

function maskQuotesAndTables(formula: string): MaskedFormula {
  const tables: MaskedFormula["tables"] = [];
  if (!/["'[]/.test(formula)) return { text: formula, tables };
  const hasTables = formula.includes("[");

  let text = "";
  let copied = 0;
  let at = 0;
  while (at < formula.length) {
    const character = formula[at]!;
    if (character === '"' || character === "'") {
      const end = quotedEnd(formula, at);
      const quoted = formula.slice(at + 1, end && end - 1);
      if (character === "'" && outsideSheetName.test(quoted)) throw outsideError();
      if (end === undefined) throw new Error("Unclosed formula string or worksheet name.");
      text += formula.slice(copied, at) + " ".repeat(end - at);
      copied = at = end;
      continue;
    }
    const reference = hasTables ? tableReferenceWithin(formula, at) : undefined;
    if (reference) {
      text += formula.slice(copied, reference.start) + maskedTable;
      copied = at = reference.end;
      tables.push({ masked: text.length, original: at });
      if (/[A-Za-z_![]/.test(formula[skipSpace(formula, at)] ?? "")) throw outsideError();
      continue;
    }
    at = Math.max(at + 1, wordEnd(formula, at));
  }
  return { text: text + formula.slice(copied), tables };
}

/** A table's name may follow other characters of a word, as in `2Sales[Jan]`. */
function tableReferenceWithin(formula: string, at: number) {
  const bracket = wordEnd(formula, at);
  if (formula[bracket] !== "[") return undefined;
  let start = bracket;
  for (let before = bracket - 1; before >= at && /\w/.test(formula[before]!); before--)
    if (/\D/.test(formula[before]!)) start = before;
  const reference = structuredReference(formula, start);
  return reference && { start, end: start + reference.length };
}

const nameInWord = /[\p{L}_\\].*/u;

const outsideFunctions = new Set(["WEBSERVICE", "HYPERLINK", "RTD", "DDE"]);
const needsArgument = new Set(["SUM", "AVERAGE", "MIN", "MAX", "COUNT", "COUNTA"]);

function checkCalls(formula: string, masked: MaskedFormula): void {
  const { text } = masked;
  if (!text.includes("(")) return;
  let at = 0;
  while (at < text.length) {
    const end = wordEnd(text, at);
    const parenthesis = end > at ? skipSpace(text, end) : end;
    if (end > at && text[parenthesis] === "(") {
      const written = functionName(text.slice(at, end));
      if (written) checkCall(written, () => hasNoArgument(formula, masked, parenthesis + 1));
    }
    at = Math.max(end, at + 1);
  }
}

/** Other characters of the word may stand before it, as in `2SUM`. */
function functionName(word: string): string | undefined {
  const start = Math.max(word.lastIndexOf("$") + 1, word.lastIndexOf("\\"), 0);
  return nameInWord.exec(word.slice(start))?.[0];
}

function checkCall(written: string, isEmpty: () => boolean) {
  const name = withoutFilePrefix(written).toUpperCase();
  if (outsideFunctions.has(name))
    throw new Error(`External formula functions are not allowed: ${written}`);
  if (!isFormulaName(name)) throw new Error(`Unsupported formula function: ${written}`);
  if (needsArgument.has(name) && isEmpty())
    throw new Error(`${name} requires at least one argument.`);
}

function hasNoArgument(formula: string, masked: MaskedFormula, at: number): boolean {
  return formula[skipSpace(formula, originalPosition(masked, at))] === ")";
}

function originalPosition({ tables }: MaskedFormula, position: number): number {
  const table = tables.findLast(({ masked }) => masked <= position);
  return table ? position - table.masked + table.original : position;
}

/** Takes "_xlfn." away from calls of known functions, for formats that don't have it. */
export function normalizeFunctionPrefixes(formula: string): string {
  return rewriteFormula(formula, {
    word(start, end) {
      const word = formula.slice(start, end);
      const name = withoutFilePrefix(word);
      const isKnownCall =
        name !== word &&
        isFormulaName(name.toUpperCase()) &&
        formula[skipSpace(formula, end)] === "(";
      return isKnownCall ? { end, text: name } : undefined;
    },
  });
}
