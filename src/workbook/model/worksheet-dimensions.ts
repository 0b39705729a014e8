// Checks the row heights and the default cell size of one worksheet. Column widths
// are checked with the rest of the workbook.

import { gridRows } from "../../core/model/cell-address";
import { isNumberWithin, isRecord } from "./checks";
import type { WorksheetModel } from "./workbook-model";

/** Of worksheets that state none. */
export const usualRowHeight = 22.5; // points
export const usualColumnWidth = 14; // characters

const mostRowHeights = 20_000;
const rowNumber = /^[1-9][0-9]{0,6}$/;

export const isRowHeight = (value: unknown) => isNumberWithin(value, 6, 409.5); // points
export const widestColumn = 100; // characters
export const isColumnWidth = (value: unknown) => isNumberWithin(value, 4, widestColumn);

/** Throws the first fault as a sentence for the user. */
export function validateRowHeights(sheet: WorksheetModel): void {
  const { defaultRowHeight, defaultColumnWidth, defaultRowHeightManual, rowHeights } = sheet;
  if (
    ("defaultRowHeight" in sheet && !isRowHeight(defaultRowHeight)) ||
    ("defaultColumnWidth" in sheet && !isColumnWidth(defaultColumnWidth))
  )
    throw new Error("Unsupported default worksheet dimensions.");
  if ("defaultRowHeightManual" in sheet && typeof defaultRowHeightManual !== "boolean")
    throw new Error("Invalid default row-height mode.");
  if (!("rowHeights" in sheet)) return;
  const entries = isRecord(rowHeights) ? Object.entries(rowHeights) : undefined;
  if (!entries || entries.length > mostRowHeights)
    throw new Error("Use up to 20,000 custom row heights.");
  for (const [row, height] of entries)
    if (!rowNumber.test(row) || Number(row) > gridRows || !isRowHeight(height))
      throw new Error("Row heights must be 6–409.5 points on valid worksheet rows.");
}
