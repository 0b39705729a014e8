// Deletes the contents of the selected cells.

import { isWithin } from "../../../formula/cell-area";
import { parseCellRef } from "../../../formula/cell-address";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { type CellReader, rowPassesFilter } from "../../rules/filter";
import { cellRange } from "../selection/cell-range";
import { emptiedCell, withCells } from "./with-cells";

/**
 * Formats and notes stay, and so do the cells of rows that the filter hides. `read` gives
 * a cell's calculated value.
 */
export function clearCells(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
  read: CellReader,
): WorkbookModel {
  const selected = cellRange(selection);
  const sheet = model.sheets[sheetIndex];
  const cleared = new Map<string, WorksheetCell>();
  for (const address in sheet?.cells) {
    const cell = parseCellRef(address)!;
    if (isWithin(selected, cell) && rowPassesFilter(sheet, cell.row, read))
      cleared.set(address, emptiedCell(sheet.cells[address]));
  }
  return withCells(model, sheetIndex, cleared);
}
