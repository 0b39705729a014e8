// Gives a workbook with one worksheet changed. Everything else is shared.

import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";

export function withSheet(
  model: WorkbookModel,
  sheetIndex: number,
  change: (sheet: WorksheetModel) => WorksheetModel,
): WorkbookModel {
  const sheet = model.sheets[sheetIndex];
  if (!sheet) throw new Error("Choose a worksheet.");
  return { ...model, sheets: model.sheets.with(sheetIndex, change(sheet)) };
}
