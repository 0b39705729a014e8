// A1 addresses as formulas meet them: zero-based, in either letter case, and
// not yet checked against the grid. Addresses under which cells are stored are
// stricter; `core/model/cell-address` checks those.

import { columnLetters, lastGridColumn, lastGridRow } from "../core/model/cell-address";

/** A zero-based position on a worksheet. */
export type CellPosition = { row: number; col: number };

export type CellRectangle = { start: CellPosition; end: CellPosition };

/**
 * Reads plain A1 text, without "$" or a worksheet. Row 0 gives row -1 and long
 * letter runs give columns beyond the grid: callers compare with `isOnGrid`.
 */
export function parseCellRef(text: string): CellPosition | undefined {
  let at = 0;
  let col = 0;
  for (; at < text.length; at++) {
    const letter = text.charCodeAt(at) & ~32;
    if (letter < 65 || letter > 90 || text.charCodeAt(at) < 65) break;
    col = col * 26 + letter - 64;
  }
  if (at === 0 || at === text.length) return undefined;
  let row = 0;
  for (; at < text.length; at++) {
    const digit = text.charCodeAt(at) - 48;
    if (digit < 0 || digit > 9) return undefined;
    row = row * 10 + digit;
  }
  return { row: row - 1, col: col - 1 };
}

/** The zero-based index of upper-case column letters: A gives 0, XFD 16,383. */
export function getColIndex(letters: string): number {
  let index = 0;
  for (let at = 0; at < letters.length; at++) index = index * 26 + letters.charCodeAt(at) - 64;
  return index - 1;
}

/** The letters of a zero-based column index. */
export function getColName(index: number): string {
  return columnLetters(index + 1);
}

/** The address under which the cell at a zero-based position is stored. */
export function cellName(row: number, col: number): string {
  const slot = (row * 16 + col) & (latestNames.length - 1);
  if (latestRows[slot] !== row || latestColumns[slot] !== col) {
    latestRows[slot] = row;
    latestColumns[slot] = col;
    latestNames[slot] = getColName(col) + (row + 1);
  }
  return latestNames[slot]!;
}

/**
 * Formulas ask for the same cells again and again, and a record finds an entry much sooner
 * by a text that has been its key before.
 */
const latestNames = new Array<string>(2 ** 15).fill("");
const latestRows = new Float64Array(latestNames.length).fill(NaN);
const latestColumns = new Float64Array(latestNames.length).fill(NaN);

export function isOnGrid({ row, col }: CellPosition): boolean {
  return row >= 0 && row <= lastGridRow && col >= 0 && col <= lastGridColumn;
}

/** The cells between two opposite corners, whichever they are. */
export function rectangleBetween(one: CellPosition, other: CellPosition): CellRectangle {
  return {
    start: { row: Math.min(one.row, other.row), col: Math.min(one.col, other.col) },
    end: { row: Math.max(one.row, other.row), col: Math.max(one.col, other.col) },
  };
}

/** Reads "A1" or "A1:B2", given from its top-left to its bottom-right cell. */
export function dataRange(text: string): CellRectangle {
  const corners = text.split(":").map(parseCellRef);
  const start = corners[0];
  const end = corners[corners.length - 1];
  if (
    corners.length > 2 ||
    !start ||
    !end ||
    !isOnGrid(start) ||
    !isOnGrid(end) ||
    start.row > end.row ||
    start.col > end.col
  )
    throw new Error("Choose a range from its top-left to bottom-right cell.");
  return { start, end };
}
