// Adds and removes worksheets. Renaming one, which follows its uses, stands elsewhere.

import { isSameName } from "../../../formula/identifiers";
import { rewriteSheetFormulas } from "../../../formula/rewriting/sheet-formulas";
import { rewriteWorksheetReferences } from "../../../formula/rewriting/worksheet-references";
import { withChanges, withEntries } from "../../model/with-changes";
import type { WorkbookModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";
import { nameScope } from "../../names/find-name";

/** Adds an empty worksheet as the last one. Its name is checked with the workbook. */
export function addWorksheet(model: WorkbookModel, name: string): WorkbookModel {
  return { ...model, sheets: [...model.sheets, { name, cells: {}, merges: [], columnWidths: {} }] };
}

/**
 * References to the worksheet become "#REF!" and its own names go with it. Summaries of
 * its cells stay as they are.
 */
export function deleteWorksheet(model: WorkbookModel, sheetIndex: number): WorkbookModel {
  const deleted = model.sheets[sheetIndex];
  if (!deleted || model.sheets.length < 2) throw new Error("Keep at least one worksheet.");
  const follow = (formula: string, sheet: string) =>
    rewriteWorksheetReferences(formula, sheet, { sheet: deleted.name, remove: true });
  const sheets = model.sheets
    .toSpliced(sheetIndex, 1)
    .map((sheet) => rewriteSheetFormulas(sheet, (formula) => follow(formula, sheet.name)));

  const followName = (entry: WorkbookName): WorkbookName | undefined => {
    if (isSameName(nameScope(entry), deleted.name)) return undefined;
    const isOrphan = isSameName(entry.sheet, deleted.name);
    if (entry.formula === undefined) return isOrphan ? withChanges(entry, { ref: "#REF!" }) : entry;
    return withChanges(entry, {
      formula: follow(entry.formula, entry.sheet),
      ...(isOrphan && { sheet: sheets[0].name }),
    });
  };
  const { namedRanges, structureEditVersion = 0 } = model;
  return {
    ...model,
    structureEditVersion: structureEditVersion + 1,
    sheets,
    ...(namedRanges && { namedRanges: withEntries(namedRanges, followName) }),
  };
}
