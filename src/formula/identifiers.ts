// What counts as a name, a sheet name and a cell in formula text, which names are
// taken, and when two names are the same one.

import { gridColumns, gridRows } from "../core/model/cell-address";
import { cellName } from "./cell-address";
import type { CellPoint } from "./types";

/** Names of functions and defined names. The sources are for patterns with the flag "u". */
export const identifierSource = String.raw`[\p{L}_\\][\p{L}\p{N}_.]*`;

/** Sheet names that need no quotes before their "!". */
export const sheetIdentifierSource = String.raw`[\p{L}_][\p{L}\p{N}_.]*`;

export const identifierStart = new RegExp(`^${identifierSource}`, "u");
export const identifierWhole = new RegExp(`^${identifierSource}$`, "u");

/**
 * Sheets, tables, headings and defined names are the same when these keys are equal.
 * The lower-casing is that of the language, alike in every process and country.
 */
export function nameKey(name: string): string {
  return name.toLowerCase();
}

export function isSameName(one: string, other: string): boolean {
  return one === other || nameKey(one) === nameKey(other);
}

const filePrefix = /^_xlfn\./i;

/** Newer functions carry this prefix in files; formulas may be typed with it too. */
export function withoutFilePrefix(name: string): string {
  return name.replace(filePrefix, "");
}

type GridCell = {
  col: number; // both counted from 0
  row: number;
  address: string; // without "$", upper-case, no leading zeros
};

/** Reads a cell inside the grid, with or without "$". */
export function gridCellReference(text: string): GridCell | undefined {
  const point = gridCellPoint(text);
  return point && { col: point.col, row: point.row, address: cellName(point.row, point.col) };
}

/** The same cell with its "$" marks. Runs for every word of every formula, hence by hand. */
export function gridCellPoint(text: string): CellPoint | undefined {
  const lockColumn = text.charCodeAt(0) === dollar;
  const letters = lockColumn ? 1 : 0;
  let at = letters;
  let column = 0;
  for (; at < letters + 3; at++) {
    const letter = text.charCodeAt(at) | 32; // lower case
    if (!(letter >= 97 && letter <= 122)) break;
    column = column * 26 + letter - 96;
  }
  if (at === letters || column > gridColumns) return undefined;
  const lockRow = text.charCodeAt(at) === dollar;
  if (lockRow) at++;
  if (at === text.length) return undefined;
  let row = 0;
  for (; at < text.length; at++) {
    const digit = text.charCodeAt(at) - 48;
    if (!(digit >= 0 && digit <= 9)) return undefined;
    row = row * 10 + digit;
  }
  if (row < 1 || row > gridRows) return undefined;
  return { row: row - 1, col: column - 1, lockColumn, lockRow };
}

const dollar = 36;

const reservedWord = /^(?:[RC]|TRUE|FALSE|R[1-9][0-9]*C[1-9][0-9]*|_xlnm\..*)$/isu;
const rowAndColumn = /^R([0-9]*)C([0-9]*)$/i;
const rowOrColumn = /^([RC])([0-9]+)(?!\.|[0-9])/i;

/** Whether a text reads as a cell, an R1C1 reference or a reserved word, and so can't be a defined name. */
export function reservedWorkbookName(text: string): boolean {
  if (reservedWord.test(text) || gridCellReference(text)) return true;
  const both = rowAndColumn.exec(text);
  if (both && isIndex(both[1]!, gridRows) && isIndex(both[2]!, gridColumns)) return true;
  const one = rowOrColumn.exec(text);
  return !!one && !!one[2] && isIndex(one[2], /r/i.test(one[1]!) ? gridRows : gridColumns);
}

/** No digits stand for the formula's own row or column. */
function isIndex(digits: string, last: number): boolean {
  return digits === "" || (Number(digits) > 0 && Number(digits) <= last);
}
