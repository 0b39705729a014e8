// Changes the look of the selected cells.

import { parseCellRef } from "../../../formula/cell-address";
import type { CellFormat, WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { type CellReader, filteredRows } from "../../rules/filter";
import { cellRange } from "../selection/cell-range";
import { withCells } from "./with-cells";

/**
 * Every cell of the selection gets the same changes, also one that was not stored. Rows that the
 * filter hides stay as they are. `read` gives a cell's calculated value.
 */
export function formatRange(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
  patch: CellFormat,
  read: CellReader,
): WorkbookModel {
  const sheet = model.sheets[sheetIndex]!;
  const hidden = filteredRows(sheet, read);
  // Cells that looked the same go on sharing their format.
  const formats = new Map<CellFormat | undefined, CellFormat>();
  const formatted = new Map<string, WorksheetCell>();
  for (const address of cellRange(selection).ids) {
    if (hidden.has(parseCellRef(address)!.row)) continue;
    const before = sheet.cells[address]?.format;
    const format = formats.get(before) ?? patchedFormat(before, patch);
    formats.set(before, format);
    formatted.set(address, { ...sheet.cells[address], format });
  }
  return withCells(model, sheetIndex, formatted);
}

/** A code of one's own belongs to the custom format and goes with it. */
export function patchedFormat(format: CellFormat | undefined, patch: CellFormat): CellFormat {
  const changed = { ...format, ...patch };
  if (patch.numberFormat && patch.numberFormat !== "custom") delete changed.formatCode;
  return changed;
}
