// Sets or removes the entry checks, the conditional formats or the filter of a
// worksheet.

import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { validateSheetData } from "../../rules/sheet-data";
import { withSheet } from "../with-sheet";

export type DataFeature = "autoFilter" | "validations" | "conditionalFormats";

const features: readonly DataFeature[] = ["autoFilter", "validations", "conditionalFormats"];

/** The value takes the place of what was there; null removes it. */
export function setWorksheetDataFeature<Feature extends DataFeature>(
  model: WorkbookModel,
  sheetIndex: number,
  feature: Feature,
  value: WorksheetModel[Feature] | null,
): WorkbookModel {
  if (!features.includes(feature) || !model.sheets[sheetIndex])
    throw new Error("Choose a worksheet data feature.");
  return withSheet(model, sheetIndex, ({ [feature]: _, ...sheet }) =>
    validateSheetData((value === null ? sheet : { ...sheet, [feature]: value }) as WorksheetModel),
  );
}
