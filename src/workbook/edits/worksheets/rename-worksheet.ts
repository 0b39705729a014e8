// Renames a worksheet and follows it through the workbook.

import { isSameName, nameKey } from "../../../formula/identifiers";
import { renameSheets } from "../../../formula/rewriting/rename-sheets";
import { rewriteSheetFormulas } from "../../../formula/rewriting/sheet-formulas";
import { isNewSheetName } from "../../model/sheet-name";
import { withChanges, withEntries } from "../../model/with-changes";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";

export function renameWorksheet(model: WorkbookModel, index: number, name: string): WorkbookModel {
  const renamed = model.sheets[index];
  if (!renamed || !isNewSheetName(name) || !isFree(name, model, renamed))
    throw new Error("Use a unique worksheet name of 1–31 characters.");

  const old = nameKey(renamed.name);
  const renames = new Map([[old, name]]);
  const follow = (formula: string) => renameSheets(formula, renames);
  const nameOf = (sheet: string) => (nameKey(String(sheet)) === old ? name : sheet);

  const followSheet = (sheet: WorksheetModel): WorksheetModel => {
    const { pivotSource } = sheet;
    return withChanges(rewriteSheetFormulas(sheet, follow), {
      ...(sheet === renamed && { name }),
      ...(pivotSource && {
        pivotSource: withChanges(pivotSource, { sheet: nameOf(pivotSource.sheet) }),
      }),
    });
  };
  const followName = (entry: WorkbookName): WorkbookName =>
    withChanges(entry, {
      sheet: nameOf(entry.sheet),
      ...(entry.scope && { scope: nameOf(entry.scope) }),
      ...(entry.formula !== undefined && { formula: follow(entry.formula) }),
    });

  const { namedRanges, worksheetNameEditVersion = 0 } = model;
  return {
    ...model,
    worksheetNameEditVersion: worksheetNameEditVersion + 1,
    sheets: model.sheets.map(followSheet),
    ...(namedRanges && { namedRanges: withEntries(namedRanges, followName) }),
  };
}

/** The worksheet itself may take its name in other letter case. */
function isFree(name: string, { sheets }: WorkbookModel, renamed: WorksheetModel): boolean {
  return !sheets.some((sheet) => sheet !== renamed && isSameName(sheet.name, name));
}
