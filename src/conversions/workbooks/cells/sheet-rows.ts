// A worksheet line by line, for formats that write it so.

import { parseCellRef, type CellRectangle } from "../../../formula/cell-address";
import type { GridCell, GridSheet } from "../grid-workbook";

export type PlacedCell = { address: string; col: number; cell: GridCell };

/** Merged cells run along one row. Both lists go from left to right. */
export type SheetRow = { row: number; cells: PlacedCell[]; merges: CellRectangle[] };

/** The rows that hold something, from top to bottom. */
export function sheetRows({ cells, merges }: GridSheet): SheetRow[] {
  const rows = new Map<number, SheetRow>();
  const rowAt = (row: number) => {
    let found = rows.get(row);
    if (!found) rows.set(row, (found = { row, cells: [], merges: [] }));
    return found;
  };
  for (const [address, cell] of cells) {
    const { row, col } = parseCellRef(address)!;
    rowAt(row).cells.push({ address, col, cell });
  }
  for (const merge of merges) rowAt(merge.start.row).merges.push(merge);
  for (const row of rows.values()) {
    row.cells.sort((one, other) => one.col - other.col);
    row.merges.sort((one, other) => one.start.col - other.start.col);
  }
  return [...rows.values()].sort((one, other) => one.row - other.row);
}
