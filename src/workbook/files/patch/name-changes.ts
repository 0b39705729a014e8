// Tells what became of the defined names of an imported workbook. Each knows its element
// in the package by a number; names without one were added since.

import { isSameName, nameKey } from "../../../formula/identifiers";
import type { SheetRenames } from "../../../formula/rewriting/rename-sheets";
import type { WorkbookModel } from "../../model/workbook-model";
import type { WorkbookName } from "../../model/workbook-name";
import { nameScope } from "../../names/find-name";
import { validateNamedRanges } from "../../names/validate-names";

/** The names by which the package knows them. */
export function sourceNames({ namedRanges = [] }: WorkbookModel): Map<number, WorkbookName> {
  return new Map(
    namedRanges.flatMap((entry) =>
      entry.sourceNameId === undefined ? [] : [[entry.sourceNameId, entry]],
    ),
  );
}

/** The names of the source that are now called otherwise, each with its new name. */
export function validateImportedNames(
  source: WorkbookModel,
  edited: WorkbookModel,
  renames: SheetRenames = new Map(),
): Map<WorkbookName, string> {
  const names = validateNamedRanges(edited);
  const sources = sourceNames(source);
  const seen = new Set<number>();
  const changes = new Map<WorkbookName, string>();
  for (const entry of names) {
    const id = entry.sourceNameId;
    if (id === undefined) continue;
    const original = sources.get(id);
    if (!original || seen.has(id)) throw new Error("Imported workbook name identity changed.");
    seen.add(id);
    const scope = nameScope(original);
    if (!isSameName(renames.get(nameKey(scope)) ?? scope, nameScope(entry)))
      throw new Error("Imported name scope changes are not implemented yet.");
    if (original.name !== entry.name) changes.set(original, entry.name);
  }
  return changes;
}
