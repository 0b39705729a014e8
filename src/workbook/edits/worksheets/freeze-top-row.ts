// Keeps the first row of a worksheet in view while the others scroll.

import type { WorkbookModel } from "../../model/workbook-model";
import { withSheet } from "../with-sheet";

export function freezeTopRow(
  model: WorkbookModel,
  sheetIndex: number,
  isFrozen: boolean,
): WorkbookModel {
  return withSheet(model, sheetIndex, (sheet) => ({ ...sheet, freezeTopRow: isFrozen }));
}
