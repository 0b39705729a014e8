// Reads formulas as OpenDocument stores them, such as of:=SUM([.A1:.B2];5), in one pass over
// their text.

import { safeZezavavFormula } from "../../../../functions/formula-policy";
import { quotedEnd, quotedSheet, skipSpace } from "../../../../formula/formula-scanner";
import { pointText } from "../../../../formula/formula-text";
import { errorLiteral } from "../../../../formula/formula-tokens";
import {
  gridCellPoint,
  identifierSource,
  identifierWhole,
  isSameName,
} from "../../../../formula/identifiers";
import { worksheetFunctionName } from "./function-names";

const longest = 32_768; // characters
const namespace = "of:=";

/**
 * The formula as people write it, with "=". `ownSheet` stands before the cells of the worksheet
 * that the formula is on: names write "!" there.
 */
export function readOpenFormula(value: unknown, ownSheet = ""): string {
  if (typeof value !== "string" || !value.startsWith(namespace) || value.length > longest)
    throw new Error("Unsupported OpenDocument formula namespace or size.");
  let output = "";
  let at = namespace.length;
  let inArray = false;
  while (at < value.length) {
    const { text, end } = piece(value, at, { inArray, ownSheet });
    if (text === "{" || text === "}") inArray = text === "{";
    output += text;
    at = end;
  }
  return `=${safeZezavavFormula(output)}`;
}

type Piece = { text: string; end: number };

/** The next piece of the formula, and where it ends. */
function piece(
  value: string,
  at: number,
  { inArray, ownSheet }: { inArray: boolean; ownSheet: string },
): Piece {
  const character = value[at]!;
  switch (character) {
    case '"': {
      const end = quotedEnd(value, at);
      if (end === undefined) throw new Error("Unclosed OpenDocument formula string.");
      return { text: value.slice(at, end), end };
    }
    case "[": {
      const end = value.indexOf("]", at);
      if (end < 0) throw new Error("Invalid OpenDocument formula reference.");
      return { text: openFormulaRangeToA1(value.slice(at + 1, end), ownSheet), end: end + 1 };
    }
    case "'":
      return scopedName(value, at);
    case "#": {
      errorLiteral.lastIndex = at;
      const text = errorLiteral.exec(value)?.[0] ?? character;
      return { text, end: at + text.length };
    }
    case ";":
      return { text: ",", end: at + 1 };
    case "\t":
    case "\r":
    case "\n": // a long formula in several lines
      return { text: " ", end: at + 1 };
    case "|":
      return { text: inArray ? ";" : character, end: at + 1 }; // the next row of an array
    case "!":
      return { text: " ", end: at + 1 }; // the cells that two ranges share
    case "$":
      if (value[at + 1] === "$") {
        const { name, end } = simpleName(value, at)!;
        return { text: name, end };
      }
  }
  return word(value, at) ?? { text: character, end: at + 1 };
}

const identifier = new RegExp(identifierSource, "uy");

function word(value: string, at: number): Piece | undefined {
  identifier.lastIndex = at;
  const written = identifier.exec(value)?.[0];
  if (!written) return undefined;
  const end = at + written.length;
  const isCall = value[skipSpace(value, end)] === "(";
  return { text: isCall ? worksheetFunctionName(written) : written, end };
}

function scopedName(value: string, at: number): Piece {
  const sheet = single(value, at)!;
  if (value[sheet.end] !== ".") throw new Error("OpenDocument labels are not implemented yet.");
  const found = simpleName(value, sheet.end + 1);
  if (!found) throw new Error("Invalid OpenDocument scoped name.");
  return { text: quotedSheet(sheet.name) + found.name, end: found.end };
}

type Name = { name: string; end: number };

/** The text in the single quotes that begin here. */
function single(value: string, at: number): Name | undefined {
  if (value[at] !== "'") return undefined;
  const end = quotedEnd(value, at);
  if (end === undefined) throw new Error("Unclosed OpenDocument name or worksheet.");
  return { name: value.slice(at + 1, end - 1).replaceAll("''", "'"), end };
}

/** A defined name. Behind "$$" it may stand in quotes. */
function simpleName(value: string, at: number): Name | undefined {
  const isMarked = value.startsWith("$$", at);
  const start = isMarked ? at + 2 : at;
  const inQuotes = isMarked ? single(value, start) : undefined;
  if (inQuotes) {
    if (identifierWhole.test(inQuotes.name)) return inQuotes;
    throw new Error("Unsupported OpenDocument named expression identifier.");
  }
  identifier.lastIndex = start;
  const name = identifier.exec(value)?.[0];
  if (name) return { name, end: start + name.length };
  if (isMarked) throw new Error("Invalid OpenDocument named expression.");
  return undefined;
}

/** Reads what stands between the brackets of a reference. */
export function openFormulaRangeToA1(text: string, ownSheet = ""): string {
  const colons: number[] = [];
  let isQuoted = false;
  for (let at = 0; at < text.length; at++) {
    if (text[at] === "'") isQuoted = !isQuoted; // a doubled one switches twice
    if (text[at] === ":" && !isQuoted) colons.push(at);
  }
  if (colons.length > 1) failOverReference();
  const [colon] = colons;
  const first = referencePart(text.slice(0, colon));
  const last = colon === undefined ? undefined : referencePart(text.slice(colon + 1));
  if (last?.sheet !== undefined && !isSameName(last.sheet, first.sheet ?? ""))
    throw new Error("OpenDocument references spanning worksheets are not supported.");
  const qualifier = first.sheet ? quotedSheet(first.sheet) : ownSheet;
  return qualifier + first.cell + (last ? `:${last.cell}` : "");
}

const plainSheet = /^([^.'[\]#$]+)\./;
const cellForm = /^\$?[A-Z]{1,3}\$?\d{1,7}$/i;

/** One end of a reference. No worksheet for a cell behind a mere point, or behind nothing. */
export function referencePart(text: string): { sheet?: string; cell: string } {
  const start = text.startsWith("$") ? 1 : 0;
  const inQuotes = single(text, start);
  let sheet: string | undefined;
  let cell = text;
  if (inQuotes && text[inQuotes.end] === ".") {
    sheet = inQuotes.name;
    cell = text.slice(inQuotes.end + 1);
  } else if (text[start] === ".") cell = text.slice(start + 1);
  else {
    const plain = plainSheet.exec(text.slice(start));
    if (plain) {
      sheet = plain[1]!;
      cell = text.slice(start + plain[0].length);
    }
  }
  const point = cellForm.test(cell) ? gridCellPoint(cell) : undefined;
  if (!point) return failOverReference();
  return { ...(sheet !== undefined && { sheet }), cell: pointText(point) };
}

function failOverReference(): never {
  throw new Error("Unsupported OpenDocument range reference.");
}
