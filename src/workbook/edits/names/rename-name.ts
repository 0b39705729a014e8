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

type NameRename = { name: string; scope?: string; newName: string };

export function renameWorkbookName(
  model: WorkbookModel,
  { name, scope = "", newName }: NameRename,
): WorkbookModel {
  const entry = model.namedRanges?.find(
    (entry) =>
      isSameName(entry.name, name) && isSameName(nameScope(entry), scope) && !entry.binaryDeleted,
  );
  if (!entry) throw new Error("Choose an existing workbook name.");
  return withRenamedName(model, entry, newName).renamed;
}

/**
 * The same for macros, which hold the name itself. `edited` is called for each formula that
 * follows and for the name, and stops the rename by throwing.
 */
export function renameWorkbookDefinition(
  model: WorkbookModel,
  entry: WorkbookName,
  newName: string,
  edited: () => void,
): WorkbookModel {
  const { renamed, followers } = withRenamedName(model, entry, newName);
  for (let count = followers + 1; count > 0; count--) edited();
  return renamed;
}

/** The renamed workbook, which shares every record that does not use the name. */
function withRenamedName(
  model: WorkbookModel,
  entry: WorkbookName,
  newName: string,
): { renamed: WorkbookModel; followers: number } {
  const at = model.namedRanges?.indexOf(entry) ?? -1;
  if (at < 0) throw new Error("The workbook name was deleted.");
  const renamed = { ...entry, name: newName };
  const names = model.namedRanges!.with(at, renamed);
  validateNamedRanges({ ...model, namedRanges: names });

  const changes = new Map([[entry, newName]]);
  let followers = 0; // formulas that change
  function follow(formula: string, sheet: string): string {
    const rewritten = rewriteNameFormula(model, formula, sheet, changes);
    if (rewritten !== formula) followers++;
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
  const sheets = model.sheets.map((sheet) =>
    rewriteSheetFormulas(sheet, (formula) => follow(formula, sheet.name)),
  );
  const namedRanges = withEntries(names, followName);
  return { renamed: { ...model, sheets, namedRanges }, followers };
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
