// Fills worksheets while a file is read, within what an import may hold. What is too much is
// refused when it is met: files may claim far more cells than fit into the memory.

import { gridColumns } from "../../../core/model/cell-address";
import { cellName } from "../../../formula/cell-address";
import type { GridCell, GridSheet } from "../grid-workbook";

const mostRows = 20_000;
const mostCells = 20_000;

export function emptySheet(name: string): GridSheet {
  return { name, cells: new Map(), merges: [], columnWidths: new Map() };
}

/** Row and column count from 0. Blank cells count as well, but for those below the last row. */
export function addCell(sheet: GridSheet, row: number, col: number, cell: GridCell): void {
  if (row >= mostRows) {
    if (cell.type === "blank" && !cell.formula) return;
    throw new Error("This import exceeds 20,000 rows per sheet.");
  }
  if (col >= gridColumns) throw new Error("Import up to 16,384 columns per worksheet.");
  if (sheet.cells.size >= mostCells) throw new Error("Import up to 20,000 cells per worksheet.");
  sheet.cells.set(cellName(row, col), cell);
}
