// Turns the edits of an embedded project into the modules that it will have. Standard
// modules may change, come and go. Classes and documents belong to other objects of the
// file: only their code may change.

import { sameValue } from "../../../core/model/same-value";
import {
  declaredModuleNames,
  largestProject,
  mostModules,
  validateVbaProjectChanges,
  withModuleName,
  type VbaModuleChange,
} from "../../project-rules";
import type { StoredVbaModule } from "../storage/read-project";
import { attributeLines, vbaSourceAttributeBindings } from "./attributes";

/**
 * The stream name comes along unchanged through edits and renames, so a renamed module still
 * points at the stream it was read from.
 */
export type PlannedVbaModule = Pick<StoredVbaModule, "name" | "type" | "source" | "streamName"> & {
  /** The module as it was read. An added one has none. */
  original?: StoredVbaModule;
};

/**
 * The modules after all edits, the added ones last. `reservedStreams` are the lower-cased
 * names that no new stream may take.
 */
export function planStandardModuleChanges(
  modules: readonly StoredVbaModule[],
  changes: readonly VbaModuleChange[],
  reservedStreams: ReadonlySet<string>,
): PlannedVbaModule[] {
  validateVbaProjectChanges(changes);
  // Keys are the names as read. A renamed module stays under its old key and so keeps its position
  // in the plan.
  const planned = new Map<string, PlannedVbaModule>(
    modules.map((original) => [keyOf(original), { ...original, original }]),
  );
  const added: PlannedVbaModule[] = [];
  // A copy, because each added module claims its stream name here and the caller's set must stay
  // as it was.
  const taken = new Set(reservedStreams);
  const edited = new Set<string>();
  for (const change of changes) {
    const key = keyOf(change);
    if (edited.has(key)) throw new Error("Duplicate edited VBA modules.");
    edited.add(key);
    // Looks among the modules as read, not as planned. A change therefore names a module by its
    // old name, even if another change in the list renames it.
    const original = modules.find((module) => keyOf(module) === key);
    if (change.operation === "add") {
      if (original) throw new Error("Choose a new VBA module name.");
      added.push(newModule(change.name, change.source, taken));
      continue;
    }
    const module = editable(original, change);
    if (change.operation === "remove") planned.delete(key);
    else planned.set(key, { ...module, ...edit(module, change), original: module });
  }
  // Checked only at the end, so that the order of changes doesn't matter. Two modules can swap
  // names, and removing one of 128 makes room for an added one.
  return checkedPlan([...planned.values(), ...added]);
}

const keyOf = ({ name }: { name: string }) => name.toLowerCase();

function checkedPlan(plan: PlannedVbaModule[]): PlannedVbaModule[] {
  if (plan.length > mostModules) throw new Error("Use up to 128 VBA modules.");
  if (new Set(plan.map(keyOf)).size < plan.length)
    throw new Error("VBA module names must remain unique, including host modules.");
  // Counts UTF-8 bytes, not characters: "é" adds two.
  const size = plan.reduce((sum, { source }) => sum + Buffer.byteLength(source), 0);
  if (size > largestProject) throw new Error("VBA project source exceeds 2 MiB.");
  return plan;
}

function newModule(name: string, text: string, taken: Set<string>): PlannedVbaModule {
  const names = declaredModuleNames(text);
  // The case must match as well: "fresh" in the source is refused for a module added as "Fresh".
  if (names.length > 1 || (names.length === 1 && names[0] !== name))
    throw new Error("The new VBA module name must match its source attribute.");
  const source = names.length === 1 ? text : `Attribute VB_Name = "${name}"\r\n${text}`;
  // Called only for its error, which refuses an attribute that stands in the wrong place. The
  // result isn't needed.
  vbaSourceAttributeBindings(source);
  const streamName = freeStreamName(name, taken);
  taken.add(streamName.toLowerCase());
  return { name, type: "standard", source, streamName };
}

function freeStreamName(name: string, taken: ReadonlySet<string>): string {
  // A module called "Dir" can't have its own name as stream when "dir" is reserved, so it gets
  // TamwickCode1, and the next such module TamwickCode2. The probe is in lower case like the set.
  if (!taken.has(name.toLowerCase())) return name;
  for (let number = 1; number <= 10_000; number += 1)
    if (!taken.has(`tamwickcode${number}`)) return `TamwickCode${number}`;
  throw new Error("No safe stream name is available for the new VBA module.");
}

function editable(module: StoredVbaModule | undefined, { operation }: VbaModuleChange) {
  if (!module || module.type === "form" || module.readOnly)
    throw new Error("Only existing writable VBA source modules can be edited here.");
  // A plain edit passes for classes and documents too. What it may change in them is limited later
  // by assertSameAttributes.
  if ((operation === "remove" || operation === "rename") && module.type !== "standard")
    throw new Error("Only standard VBA modules can be renamed or removed.");
  return module;
}

function edit(
  module: StoredVbaModule,
  change: Exclude<VbaModuleChange, { operation: "add" | "remove" }>,
): { name?: string; source: string } {
  if (change.operation === "rename") {
    // A rename may bring new code along. Without it, the module's present source is used.
    const { newName, source = module.source } = change;
    return { name: newName, source: renameSource(module, source, newName) };
  }
  assertSameAttributes(
    module.source,
    change.source,
    "Keep the original VBA module attributes and name unchanged.",
  );
  return { source: change.source };
}

function renameSource(module: StoredVbaModule, source: string, newName: string): string {
  const names = declaredModuleNames(source);
  // The edited source may still carry the old name or already the new one. Any third name is
  // refused.
  const expected = [module.name, newName].map((name) => name.toLowerCase());
  if (names.length !== 1 || !expected.includes(names[0]!.toLowerCase()))
    throw new Error("Keep one consistent VBA module name attribute.");
  const renamed = withModuleName(source, newName);
  // Both sides get the new name first, so the name line can't count as a difference and any other
  // changed attribute does.
  assertSameAttributes(
    withModuleName(module.source, newName),
    renamed,
    "Keep the original VBA module attributes unchanged when renaming.",
  );
  return renamed;
}

function assertSameAttributes(original: string, edited: string, refusal: string): void {
  // The lines alone don't suffice: an attribute moved to another procedure leaves this list equal,
  // and only the comparison of owners below notices it.
  if (!sameValue(attributeLines(original), attributeLines(edited))) throw new Error(refusal);
  if (!sameValue(vbaSourceAttributeBindings(original), vbaSourceAttributeBindings(edited)))
    throw new Error("Keep VBA source attributes attached to their original procedures.");
}
