// The size of a worksheet and the one check for addresses under which cells are
// stored. An address that passes is canonical: each cell has exactly one.

import { fail } from "./fail";

export const gridRows = 1_048_576;
export const gridColumns = 16_384;

/** The zero-based last row and column. */
export const lastGridRow = gridRows - 1;
export const lastGridColumn = gridColumns - 1;

const address = /^([A-Z]{1,3})([1-9][0-9]{0,6})$/;

/** Reads an address such as "B12" into its row and column, both counted from 1. */
export function cellAddress(text: string): { row: number; col: number } {
  const parts = address.exec(text);
  if (!parts) return fail(400, "Invalid cell address");
  let col = 0;
  for (const letter of parts[1]!) col = col * 26 + letter.charCodeAt(0) - 64;
  const row = Number(parts[2]);
  if (col > gridColumns || row > gridRows) fail(400, "Cell address is outside Excel limits");
  return { row, col };
}

/** The letters of a column counted from 1. */
export function columnLetters(col: number): string {
  let letters = "";
  for (let rest = col; rest > 0; rest = Math.floor((rest - 1) / 26))
    letters = String.fromCharCode(65 + ((rest - 1) % 26)) + letters;
  return letters;
}
