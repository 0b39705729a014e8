// The names of a workbook in the order that macros number them.

import type { WorkbookName } from "../../../../workbook/model/workbook-name";
import { nameScope } from "../../../../workbook/names/find-name";
import { VbaError } from "../../../runtime/values/failures";
import { excelObject, type ExcelObject } from "../excel-object";
import type { WorkbookRun } from "../workbook-run";

/** By name; among namesakes, those of worksheets in tab order come first. */
export function allNames({ model }: WorkbookRun): WorkbookName[] {
  const places = new Map(model.sheets.map(({ name }, at) => [name.toLowerCase(), at]));
  const placeOf = (entry: WorkbookName) =>
    places.get(nameScope(entry).toLowerCase()) ?? model.sheets.length;
  return (model.namedRanges ?? [])
    .filter(({ binaryDeleted }) => !binaryDeleted)
    .map((entry) => ({ entry, key: entry.name.toLowerCase(), place: placeOf(entry) }))
    .sort((one, other) =>
      one.key === other.key ? one.place - other.place : one.key < other.key ? -1 : 1,
    )
    .map(({ entry }) => entry);
}

/** Those of the collection's worksheet; the workbook's collection has them all. */
export function namesOf(run: WorkbookRun, { sheet }: ExcelObject<"excelNames">): WorkbookName[] {
  const names = allNames(run);
  if (sheet === undefined) return names;
  const scope = scopeOf(run, sheet).toLowerCase();
  return names.filter((entry) => nameScope(entry).toLowerCase() === scope);
}

/** The worksheet's name, as its own names have it. */
export function scopeOf(run: WorkbookRun, sheet: number): string {
  const found = run.sheet(sheet);
  if (!found) throw new VbaError(1004);
  return found.name;
}

/** The object that a worksheet's own name, or the workbook's, belongs to. */
export function ownerOf({ model }: WorkbookRun, scope: string): ExcelObject {
  const sheet = model.sheets.findIndex(({ name }) => name.toLowerCase() === scope.toLowerCase());
  return sheet < 0 ? excelObject("workbook", {}) : excelObject("sheet", { sheet });
}
