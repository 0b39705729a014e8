// Which object of the file each document module belongs to, and how these ties last
// while worksheets are renamed and macros keep objects between their runs.

import type { DocumentModel } from "../core/model/document-model";
import { sameNode } from "../documents/model/canonical";
import type { RichDocument } from "../documents/model/rich-document";
import { isRecord } from "../workbook/model/checks";
import type { WorkbookModel } from "../workbook/model/workbook-model";
import type { WorkbookName } from "../workbook/model/workbook-name";
import type { VbaHostBinding, VbaOfficeObject, VbaProject, VbaSourceModule } from "./host";
import { isStoredName } from "./project-rules";
import { isOfficeObject } from "./runtime/values/vba-value";

const mostBindings = 128;
const mostAliases = 50;

const keyOf = (name: string | undefined) => name?.toLowerCase() ?? "";

// --- Modules --------------------------------------------------------------------

/** By module name in lower case. */
export function compileVbaHostBindings(
  project: VbaProject,
  modules: readonly Pick<VbaSourceModule, "name" | "type">[],
): ReadonlyMap<string, VbaHostBinding> {
  const documents = new Set(
    modules.filter(({ type }) => type === "document").map(({ name }) => keyOf(name)),
  );
  if (project.hostBindings === undefined) return bindingsByName(documents);
  const given = isRecord(project.hostBindings) ? Object.entries(project.hostBindings) : undefined;
  if (!given || given.length > mostBindings) throw new Error("Invalid VBA host bindings.");

  const bindings = new Map<string, VbaHostBinding>();
  const targets = new Set<string>();
  for (const [name, value] of given) {
    const module = keyOf(name);
    if (!documents.has(module) || bindings.has(module) || !isBinding(value))
      throw new Error("Invalid VBA host binding identity.");
    const sheetName = "sheetName" in value ? value.sheetName : undefined;
    if (value.kind === "sheet" ? !isStoredName(sheetName) : sheetName !== undefined)
      throw new Error("Invalid VBA worksheet host binding.");
    const target = `${value.kind} ${keyOf(sheetName)}`;
    if (targets.has(target)) throw new Error("Ambiguous VBA host binding.");
    targets.add(target);
    bindings.set(module, { ...value });
  }
  return bindings;
}

/** Sources that come without a file name their host themselves. */
function bindingsByName(documents: ReadonlySet<string>): Map<string, VbaHostBinding> {
  const bindings = new Map<string, VbaHostBinding>();
  if (documents.has("thisworkbook")) bindings.set("thisworkbook", { kind: "workbook" });
  if (documents.has("thisdocument")) bindings.set("thisdocument", { kind: "document" });
  return bindings;
}

function isBinding(value: unknown): value is VbaHostBinding {
  return (
    isRecord(value) &&
    ["workbook", "sheet", "document"].includes(value.kind as string) &&
    Object.keys(value).every((field) => field === "kind" || field === "sheetName")
  );
}

// --- Renamed worksheets ---------------------------------------------------------

/** The current names of renamed sheets, by the stored name in lower case. */
export function compileVbaHostSheetAliases(
  value: Readonly<Record<string, string>> | undefined,
): ReadonlyMap<string, string> {
  if (value === undefined) return new Map();
  const names = isRecord(value) ? Object.entries(value) : undefined;
  if (!names || names.length > mostAliases)
    throw new Error("Invalid VBA worksheet rename bindings.");
  const aliases = new Map<string, string>();
  const taken = new Set<string>();
  for (const [before, now] of names) {
    const isSound = isStoredName(before, 31) && isStoredName(now, 31);
    if (!isSound || aliases.has(keyOf(before)) || taken.has(keyOf(now)))
      throw new Error("Ambiguous VBA worksheet rename bindings.");
    aliases.set(keyOf(before), now);
    taken.add(keyOf(now));
  }
  return aliases;
}

// --- Objects that a project keeps between its runs --------------------------------

/** What these objects know of their model. The object models give them these fields. */
type KeptObject = VbaOfficeObject & {
  sheet?: number; // zero-based
  definition?: WorkbookName; // the very record of the model
  deleted?: boolean;
};

/**
 * Moves kept objects onto the next model: all of them, or none and it fails. For a workbook,
 * it tells the current names of all sheets by their old ones in lower case.
 */
export function rebindProjectHostReferences(
  objects: readonly VbaOfficeObject[],
  previous: DocumentModel,
  next: DocumentModel,
): ReadonlyMap<string, string> | undefined {
  if (previous.kind !== next.kind)
    throw new Error("The VBA project host changed. Reset the project before running it again.");
  const kept = withInnerObjects(objects);
  if (next.kind === "workbook")
    return rebindToWorkbook(kept, previous as WorkbookModel, next as WorkbookModel);
  if (next.kind === "document")
    assertSameText(kept, previous as RichDocument, next as RichDocument);
  return undefined;
}

/** A font, for instance, holds the range that it belongs to. */
function withInnerObjects(objects: readonly VbaOfficeObject[]): Set<KeptObject> {
  const found = new Set<KeptObject>(objects);
  for (const object of found)
    for (const value of Object.values<unknown>(object)) if (isOfficeObject(value)) found.add(value);
  return found;
}

function rebindToWorkbook(
  kept: ReadonlySet<KeptObject>,
  previous: WorkbookModel,
  next: WorkbookModel,
): ReadonlyMap<string, string> {
  const renames = sheetRenames(previous, next);
  const nameNow = (name: string | undefined) => keyOf(renames.get(keyOf(name)) ?? name);
  const moves: (() => void)[] = [];
  for (const object of kept) {
    const { definition, sheet } = object;
    if (definition && !object.deleted) {
      if (previous.namedRanges?.includes(definition)) {
        const found = next.namedRanges?.find(
          ({ name, scope }) =>
            keyOf(name) === keyOf(definition.name) && keyOf(scope) === nameNow(definition.scope),
        );
        if (!found)
          throw new Error(
            "A retained VBA workbook name was removed or renamed. Reset the project before running it again.",
          );
        moves.push(() => (object.definition = found));
      } else object.deleted = true;
    }
    if (sheet === undefined) continue;
    const name = nameNow(previous.sheets[sheet]?.name);
    const place = next.sheets.findIndex((each) => keyOf(each.name) === name);
    if (place < 0)
      throw new Error(
        "A retained VBA worksheet was removed or renamed. Reset the project before running it again.",
      );
    moves.push(() => (object.sheet = place));
  }
  for (const move of moves) move();
  return renames;
}

/** Sheets are known by their position, as long as only names have changed. */
function sheetRenames(previous: WorkbookModel, next: WorkbookModel): Map<string, string> {
  const names = new Set(next.sheets.map(({ name }) => keyOf(name)));
  const areOnlyRenamed =
    (next.worksheetNameEditVersion ?? 0) > (previous.worksheetNameEditVersion ?? 0) &&
    (next.structureEditVersion ?? 0) === (previous.structureEditVersion ?? 0) &&
    next.sheets.length >= previous.sheets.length &&
    names.size === next.sheets.length;
  if (!areOnlyRenamed) return new Map();
  return new Map(previous.sheets.map(({ name }, at) => [keyOf(name), next.sheets[at]!.name]));
}

/** Ranges of documents are positions in the text, so they outlast only what leaves it alone. */
function assertSameText(
  kept: ReadonlySet<KeptObject>,
  previous: RichDocument,
  next: RichDocument,
): void {
  const hasRange = [...kept].some(({ kind }) => kind === "wordRange");
  if (hasRange && !sameNode(previous.doc, next.doc))
    throw new Error(
      "Retained VBA Word ranges cannot be rebound after edits outside the project. Reset the project before running it again.",
    );
}
