// Tells which worksheets of an imported workbook have new names, and how its model would
// read if nothing but these names had changed. Worksheets are known by their position:
// those of the package stay where they are, and added ones follow.

import { nameKey } from "../../../formula/identifiers";
import { renameSheets, type SheetRenames } from "../../../formula/rewriting/rename-sheets";
import { isIntegerWithin } from "../../model/checks";
import { isNewSheetName } from "../../model/sheet-name";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";

export function importedSheetRenames(source: WorkbookModel, edited: WorkbookModel): SheetRenames {
  const revision = edited?.worksheetNameEditVersion;
  if (revision !== undefined && !isIntegerWithin(revision, 0, Number.MAX_SAFE_INTEGER))
    throw new Error("Invalid worksheet name revision.");
  if (edited?.kind !== "workbook" || !(edited.sheets?.length >= source.sheets.length))
    throw new Error("Imported worksheets cannot be removed in this editor yet.");

  const renames = new Map<string, string>();
  edited.sheets.forEach(({ name }, position) => {
    const old = source.sheets[position]?.name;
    if (name === old) return;
    // Only the rename operation counts up, and it takes formulas along.
    if (old !== undefined && !(revision! > (source.worksheetNameEditVersion ?? 0)))
      throw new Error("Keep imported worksheet names and order unless using Rename worksheet.");
    if (!isNewSheetName(name)) throw new Error("Use a valid worksheet name.");
    if (old !== undefined) renames.set(nameKey(old), name);
  });
  const names = new Set(edited.sheets.map(({ name }) => nameKey(name)));
  if (names.size < edited.sheets.length) throw new Error("Worksheet names must be unique.");
  return renames;
}

export function renamedWorkbookSource(source: WorkbookModel, renames: SheetRenames): WorkbookModel {
  if (renames.size === 0) return source;
  const { namedRanges } = source;
  return {
    ...source,
    sheets: source.sheets.map((sheet) => renamedSheet(sheet, renames)),
    ...(namedRanges && { namedRanges: namedRanges.map((entry) => renamedOwner(entry, renames)) }),
  };
}

/** Its cells stay as they were: nobody compares their formulas. */
function renamedSheet(sheet: WorksheetModel, renames: SheetRenames): WorksheetModel {
  const { validations, conditionalFormats } = sheet;
  const follow = <Rule extends object>(rule: Rule): Rule =>
    "formula" in rule && typeof rule.formula === "string"
      ? { ...rule, formula: renameSheets(rule.formula, renames) }
      : rule;
  return {
    ...sheet,
    name: newName(sheet.name, renames),
    ...(validations && { validations: validations.map(follow) }),
    ...(conditionalFormats && { conditionalFormats: conditionalFormats.map(follow) }),
  };
}

function renamedOwner(entry: WorkbookName, renames: SheetRenames): WorkbookName {
  const { sheet, scope, formula } = entry;
  return {
    ...entry,
    sheet: newName(sheet, renames),
    ...(scope === undefined ? {} : { scope: newName(scope, renames) }),
    ...(formula === undefined ? {} : { formula: renameSheets(formula, renames) }),
  };
}

function newName(sheet: string, renames: SheetRenames): string {
  return renames.get(nameKey(sheet)) ?? sheet;
}
