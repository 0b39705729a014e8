// Decides whether an edited workbook can still be saved into the package from which it
// was opened. Cells, sizes and names may change freely there; rows and columns, rules and
// whatever the model can't show may not.

import { sameValue } from "../../../core/model/same-value";
import { isSameName, nameKey } from "../../../formula/identifiers";
import { renameSheets } from "../../../formula/rewriting/rename-sheets";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";
import { replaceNames } from "../../names/rewrite-names";
import { sourceNames, validateImportedNames } from "./name-changes";
import { importedSheetRenames, renamedWorkbookSource } from "./sheet-renames";

/** Gives back the edited model. `source` is the one that was opened, however often it was saved. */
export function validateImportedWorkbook(
  source: WorkbookModel,
  edited: WorkbookModel,
): WorkbookModel {
  if ((source.structureEditVersion ?? 0) !== (edited?.structureEditVersion ?? 0))
    throw new Error(
      "Imported worksheet structures are preserved until their metadata can be updated safely.",
    );
  const reference = renamedWorkbookSource(source, importedSheetRenames(source, edited));
  const changes = validateImportedNames(reference, edited);
  checkRules(reference, edited, changes);
  if ((source.date1904 ?? false) !== (edited.date1904 ?? false))
    throw new Error("Keep the imported workbook date system.");
  source.sheets.forEach((sheet, position) => checkPrint(sheet, edited.sheets[position]!));
  return edited;
}

function checkPrint(source: WorksheetModel, edited: WorksheetModel) {
  const { printLayoutUnsupported: unsupported } = source;
  if (
    !sameValue(unsupported, edited.printLayoutUnsupported) ||
    (unsupported?.length && !sameValue(source.printSetup, edited.printSetup))
  )
    throw new Error("Unsupported imported print settings are preserved.");
}

// --- Rules ------------------------------------------------------------------

/**
 * Rules stay as they are, but their formulas follow worksheets and names that were renamed.
 * `reference` already has the new names of the worksheets.
 */
function checkRules(
  reference: WorkbookModel,
  edited: WorkbookModel,
  changes: ReadonlyMap<WorkbookName, string>,
) {
  // A formula may name a worksheet in any letter case, with quotes or without.
  const quoted = new Map(edited.sheets.map(({ name }) => [nameKey(name), name]));
  const known = sourceNames(edited);

  function isSameUse({ entry, name }: NameUse, used: NameUse): boolean {
    // Once a name is gone, nobody can tell under which name it was used last.
    const isGone = !entry || !known.has(entry.sourceNameId!);
    return isGone || isSameName(used.name, name) || used.name === changes.get(entry);
  }

  function isSameRule(sheet: string, rule: Rule, original: Rule | undefined): boolean {
    if (sameValue(rule, original)) return true;
    if (typeof rule.formula !== "string" || typeof original?.formula !== "string") return false;
    const now = takenApart(edited, renameSheets(rule.formula, quoted), sheet);
    const before = takenApart(reference, renameSheets(original.formula, quoted), sheet);
    return (
      sameValue({ ...rule, formula: now.rest }, { ...original, formula: before.rest }) &&
      before.names.every((use, at) => isSameUse(use, now.names[at]!))
    );
  }

  edited.sheets.forEach((sheet, position) => {
    const original = reference.sheets[position];
    for (const list of ["conditionalFormats", "validations"] as const) {
      const [rules, originals] = [sheet[list] ?? [], original?.[list] ?? []] as [Rule[], Rule[]];
      if (
        rules.length !== originals.length ||
        !rules.every((rule, at) => isSameRule(sheet.name, rule, originals[at]))
      )
        throw rulesError();
    }
    if (!sameValue(sheet.autoFilter, original?.autoFilter)) throw rulesError();
  });
}

function rulesError(): Error {
  return new Error(
    "Imported worksheet rules are preserved. Create a new workbook to add these rules.",
  );
}

type Rule = { formula?: unknown };
type NameUse = { entry: WorkbookName | undefined; name: string };

/** A formula without its names, and the names in their order. */
function takenApart(model: WorkbookModel, formula: string, sheet: string) {
  const names: NameUse[] = [];
  const rest = replaceNames(model, formula, sheet, (entry, name) => {
    names.push({ entry, name });
    return "\0";
  });
  return { rest, names };
}
