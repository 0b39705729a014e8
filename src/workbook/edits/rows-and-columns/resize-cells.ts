// Sets the height of rows or the width of columns, or gives them back the worksheet's own.

import { dataRange } from "../../../formula/cell-address";
import type { Axis } from "../../../formula/rewriting/moved-range";
import { isColumnWidth, isRowHeight, validateRowHeights } from "../../model/worksheet-dimensions";
import type { WorkbookModel } from "../../model/workbook-model";
import { lineName } from "./line-name";
import { withSheet } from "../with-sheet";

const mostAtOnce = 20_000;

export type ResizeRequest = {
  axis: Axis;
  value: number; // points for rows, characters for columns
  automatic?: boolean; // take the default instead
};

export function resizeCells(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
  { axis, value, automatic = false }: ResizeRequest,
): WorkbookModel {
  if (!model.sheets[sheetIndex]) throw new Error("Choose a worksheet.");
  if ((axis !== "row" && axis !== "column") || typeof automatic !== "boolean")
    throw new Error("Choose rows or columns.");
  if (!automatic && axis === "row" && !isRowHeight(value))
    throw new Error("Use a row height of 6–409.5 points.");
  if (!automatic && axis === "column" && !isColumnWidth(value))
    throw new Error("Use a column width of 4–100 characters.");
  const { start, end } = dataRange(selection);
  const [first, last] = axis === "row" ? [start.row, end.row] : [start.col, end.col];
  if (last - first >= mostAtOnce) throw new Error("Resize up to 20,000 rows or columns at once.");

  return withSheet(model, sheetIndex, (sheet) => {
    const member = axis === "row" ? "rowHeights" : "columnWidths";
    const sizes = { ...sheet[member] };
    for (let index = first; index <= last; index++)
      if (automatic) delete sizes[lineName(axis, index)];
      else sizes[lineName(axis, index)] = value;
    const resized = { ...sheet, [member]: sizes };
    validateRowHeights(resized);
    return resized;
  });
}
