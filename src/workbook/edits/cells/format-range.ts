// Changes the look of the selected cells.

import type { CellFormat, WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { cellRange } from "../selection/cell-range";
import { withCells } from "./with-cells";

/** Every cell of the selection gets the same changes, also one that was not stored. */
export function formatRange(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
  patch: CellFormat,
): WorkbookModel {
  const { cells } = model.sheets[sheetIndex]!;
  // Cells that looked the same go on sharing their format.
  const formats = new Map<CellFormat | undefined, CellFormat>();
  const formatted = new Map<string, WorksheetCell>();
  for (const address of cellRange(selection).ids) {
    const before = cells[address]?.format;
    const format = formats.get(before) ?? patchedFormat(before, patch);
    formats.set(before, format);
    formatted.set(address, { ...cells[address], format });
  }
  return withCells(model, sheetIndex, formatted);
}

/** A code of one's own belongs to the custom format and goes with it. */
export function patchedFormat(format: CellFormat | undefined, patch: CellFormat): CellFormat {
  const changed = { ...format, ...patch };
  if (patch.numberFormat && patch.numberFormat !== "custom") delete changed.formatCode;
  return changed;
}
