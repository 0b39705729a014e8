// Gives a defined name another name and follows it through every formula that uses it.
// Uses of its namesakes on other worksheets stay as they are, and a rename that would
// make any formula mean something else is refused.

import { isSameName, nameKey } from "../../../formula/identifiers";
import { rewriteSheetFormulas } from "../../../formula/rewriting/sheet-formulas";
import { withChanges, withEntries } from "../../model/with-changes";
import type { WorkbookModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";
import { nameScope } from "../../names/find-name";
import { replaceNames, rewriteNameFormula } from "../../names/rewrite-names";
import { validateNamedRanges } from "../../names/validate-names";

export type NameRename = { name: string; scope?: string; newName: string };

export function renameWorkbookName(
  model: WorkbookModel,
  { name, scope = "", newName }: NameRename,
): WorkbookModel {
  const entry = model.namedRanges?.find(
    (entry) =>
      isSameName(entry.name, name) && isSameName(nameScope(entry), scope) && !entry.binaryDeleted,
  );
  if (!entry) throw new Error("Choose an existing workbook name.");
  return withRenamedName(model, entry, newName);
}

/**
 * Changes the given model itself, for macros, which hold on to its records. `edited` is
 * called before each formula and before the name, and stops the rest by throwing.
 */
export function renameWorkbookDefinition(
  model: WorkbookModel,
  entry: WorkbookName,
  newName: string,
  edited: () => void = () => {},
): void {
  const renamed = withRenamedName(model, entry, newName);

  type Holder = { ref?: string; formula?: string }; // a cell, a rule or a name
  const adopt = (record: Holder, { formula }: Holder) => {
    if (formula === undefined || formula === record.formula) return;
    edited();
    record.formula = formula;
  };
  model.sheets.forEach(({ cells, validations = [], conditionalFormats = [] }, at) => {
    const sheet = renamed.sheets[at]!;
    if (sheet.cells !== cells)
      for (const address in cells) adopt(cells[address]!, sheet.cells[address]!);
    validations.forEach((rule, at) => adopt(rule, sheet.validations![at]!));
    conditionalFormats.forEach((rule, at) => adopt(rule, sheet.conditionalFormats![at]!));
  });
  model.namedRanges!.forEach((entry, at) => adopt(entry, renamed.namedRanges![at]!));
  edited();
  entry.name = newName;
  // Lookups remember lists of names, so the changed one is a new list.
  model.namedRanges = [...model.namedRanges!];
}

/** The renamed workbook, which shares every record that does not use the name. */
function withRenamedName(
  model: WorkbookModel,
  entry: WorkbookName,
  newName: string,
): WorkbookModel {
  const at = model.namedRanges?.indexOf(entry) ?? -1;
  if (at < 0) throw new Error("The workbook name was deleted.");
  const renamed = { ...entry, name: newName };
  const names = model.namedRanges!.with(at, renamed);
  validateNamedRanges({ ...model, namedRanges: names });

  const changes = new Map([[entry, newName]]);
  function follow(formula: string, sheet: string): string {
    const rewritten = rewriteNameFormula(model, formula, sheet, changes);
    if (!nameKey(rewritten).includes(nameKey(newName))) return rewritten;
    const meant = usedNames(model.namedRanges!, formula, sheet);
    const found = usedNames(names, rewritten, sheet);
    if (meant.some((use, at) => use && found[at] !== (use === entry ? renamed : use)))
      throw new Error(
        "This name is already used in a worksheet that refers to it. Choose another name.",
      );
    return rewritten;
  }

  const followName = (entry: WorkbookName): WorkbookName =>
    entry.formula === undefined
      ? entry
      : withChanges(entry, { formula: follow(entry.formula, "") });
  return {
    ...model,
    sheets: model.sheets.map((sheet) =>
      rewriteSheetFormulas(sheet, (formula) => follow(formula, sheet.name)),
    ),
    namedRanges: withEntries(names, followName),
  };
}

/** What each use of a name in the formula stands for, in their order. */
function usedNames(
  namedRanges: WorkbookName[],
  formula: string,
  sheet: string,
): (WorkbookName | undefined)[] {
  const uses: (WorkbookName | undefined)[] = [];
  replaceNames({ namedRanges }, formula, sheet, (entry) => {
    uses.push(entry);
    return undefined;
  });
  return uses;
}
