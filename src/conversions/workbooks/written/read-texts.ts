// Gives the texts that people wrote into a worksheet their meanings.

import { parseCellRef } from "../../../formula/cell-address";
import type { GridCell, GridSheet } from "../grid-workbook";
import { FieldReader } from "./field-reader";

/** Those that are marked as `isWritten`. All others are texts by what their file says. */
export function withReadTexts(sheet: GridSheet, options?: { isForPeople: boolean }): GridSheet {
  const rows: string[][] = [];
  const written: [string, GridCell & { type: "text" }, number][] = [];
  for (const [address, cell] of sheet.cells) {
    if (cell.type !== "text" || !cell.isWritten) continue;
    const { row, col } = parseCellRef(address)!;
    (rows[row] ??= [])[col] = cell.value;
    written.push([address, cell, col]);
  }
  const reader = new FieldReader(rows, options);
  const cells = new Map(sheet.cells);
  for (const [address, cell, column] of written) cells.set(address, readCell(cell, reader, column));
  return { ...sheet, cells };
}

function readCell(
  { value: text, formatCode }: GridCell & { type: "text" },
  reader: FieldReader,
  column: number,
): GridCell {
  const { value, code } = reader.meaning(text, column) ?? { value: text };
  if (typeof value === "string") return { type: "text", value };
  if (typeof value === "boolean") return { type: "boolean", value };
  const shownBy = formatCode ?? code;
  return { type: "number", value, ...(shownBy && { formatCode: shownBy }) };
}
