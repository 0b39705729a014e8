// Writes the sum of the selection into the cell below its first column.

import { areaText } from "../../../formula/cell-area";
import { cellName, isOnGrid } from "../../../formula/cell-address";
import type { WorkbookModel } from "../../model/workbook-model";
import { cellRange } from "../selection/cell-range";
import { withUncheckedCells } from "./entered-cells";
import { checkHiddenCells } from "./merged-cells";
import { hasContent } from "./with-cells";

/** Of what the empty cell held, its note stays. */
export function sumBelow(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
): WorkbookModel {
  const range = cellRange(selection);
  const { start, end } = range;
  const sheet = model.sheets[sheetIndex];
  const target = { row: end.row + 1, col: start.col };
  if (!sheet || !isOnGrid(target)) throw new Error("There is no cell below the selection.");
  const address = cellName(target.row, target.col);
  const before = sheet.cells[address];
  if (hasContent(before)) throw new Error("The cell below the selection is not empty.");
  const { note } = before ?? {};
  // A selection may be drawn from any corner. Formulas begin at the top left.
  const summed = range.count === 1 ? selection : areaText(range);
  const sum = { value: "", formula: `=SUM(${summed})`, ...(note && { note }) };
  const changed = new Map([[address, sum]]);
  checkHiddenCells(sheet, changed);
  return withUncheckedCells(model, sheetIndex, changed);
}
