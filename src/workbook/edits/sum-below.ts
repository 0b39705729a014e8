// Writes the sum of the selection into the cell below its first column.

import { cellName, isOnGrid } from "../../formula/cell-address";
import type { WorkbookModel } from "../model/workbook-model";
import { cellRange } from "./cell-range";
import { checkHiddenCells } from "./merged-cells";
import { hasContent, withCells } from "./with-cells";

/** Of what the empty cell held, its note stays. */
export function sumBelow(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
): WorkbookModel {
  const { start, end } = cellRange(selection);
  const target = { row: end.row + 1, col: start.col };
  const sheet = model.sheets[sheetIndex];
  if (!sheet || !isOnGrid(target)) throw new Error("There is no cell below the selection.");
  const address = cellName(target.row, target.col);
  const before = sheet.cells[address];
  if (hasContent(before)) throw new Error("The cell below the selection is not empty.");
  const { note } = before ?? {};
  const sum = { value: "", formula: `=SUM(${selection})`, ...(note && { note }) };
  const changed = new Map([[address, sum]]);
  checkHiddenCells(sheet, changed);
  return withCells(model, sheetIndex, changed);
}
