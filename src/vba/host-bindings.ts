// Which object of the file each document module belongs to, and how these ties last
// while worksheets are renamed and macros keep objects between their runs.

import type { DocumentModel } from "../core/model/document-model";
import type { VbaHostBinding, VbaOfficeObject, VbaProject, VbaSourceModule } from "./host";

/** By module name in lower case. */
export function compileVbaHostBindings(
  _project: VbaProject,
  _modules: readonly Pick<VbaSourceModule, "name" | "type">[],
): ReadonlyMap<string, VbaHostBinding> {
  return new Map();
}

/** The current names of renamed sheets, by the stored name in lower case. */
export function compileVbaHostSheetAliases(
  _value: Readonly<Record<string, string>> | undefined,
): ReadonlyMap<string, string> {
  return new Map();
}

/** Moves kept objects onto the next model. For a workbook, it tells the renamed sheets. */
export function rebindProjectHostReferences(
  _objects: readonly VbaOfficeObject[],
  _previous: DocumentModel,
  _next: DocumentModel,
): ReadonlyMap<string, string> | undefined {
  return undefined;
}
