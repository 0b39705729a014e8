// The size of a worksheet and the one check for addresses under which cells are
// stored. An address that passes is canonical: each cell has exactly one.

import { fail } from "./fail";

export const gridRows = 1_048_576;
export const gridColumns = 16_384;

/** The zero-based last row and column. */
export const lastGridRow = gridRows - 1;
export const lastGridColumn = gridColumns - 1;

/** Reads an address such as "B12" into its row and column, both counted from 1. */
export function cellAddress(text: string): { row: number; col: number } {
  const address = typeof text === "string" ? lettersAndDigits(text) : undefined;
  if (!address) return fail(400, "Invalid cell address");
  if (address.col > gridColumns || address.row > gridRows)
    fail(400, "Cell address is outside Excel limits");
  return address;
}

/** Letter by letter, because every cell of a workbook is asked several times. */
function lettersAndDigits(text: string): { row: number; col: number } | undefined {
  let at = 0;
  let col = 0;
  for (; at < text.length; at++) {
    const letter = text.charCodeAt(at) - 64;
    if (letter < 1 || letter > 26) break;
    col = col * 26 + letter;
  }
  if (at === 0 || at > 3 || text.length - at > 7 || text[at] === "0") return undefined;
  let row = 0;
  for (; at < text.length; at++) {
    const digit = text.charCodeAt(at) - 48;
    if (digit < 0 || digit > 9) return undefined;
    row = row * 10 + digit;
  }
  return row > 0 ? { row, col } : undefined;
}

/** The letters of a column counted from 1. */
export function columnLetters(col: number): string {
  let letters = "";
  for (let rest = col; rest > 0; rest = Math.floor((rest - 1) / 26))
    letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters;
  return letters;
}
