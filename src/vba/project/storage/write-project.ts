// Applies edits of modules to the macro project of an Office file, in a copy of the file.
// In the copy only source counts: whatever was compiled from it is dropped. What was
// written is read back and compared before anybody gets it.

import {
  findEntry,
  findStream,
  withEntries,
  withStream,
  type CompoundStorage,
} from "../../../core/office/compound/compound-file";
import { writeCompound } from "../../../core/office/compound/write-compound";
import {
  macroProjectBytes,
  replaceMacroProjectBytes,
} from "../../../core/office/macros/macro-project";
import type { VbaModuleChange } from "../../project-rules";
import { assertSourceIdentities } from "../source/attributes";
import { planStandardModuleChanges, type PlannedVbaModule } from "../source/plan-changes";
import { decoder, encoder } from "./code-pages";
import { compressVba, decompressVba } from "./compression";
import { largestMetadata } from "./project-stream";
import { assertVbaProjectWritable } from "./protection";
import {
  largestBinary,
  openVbaBinary,
  readVbaBinary,
  storedProject,
  type StoredVbaModule,
  type StoredVbaProject,
} from "./read-project";
import { writeVbaModuleDirectory } from "./write-directory";
import { moduleNameMap, projectText } from "./write-project-stream";

/** What a project without compiled code has in place of it. */
const noCompiledCode = Buffer.from([0xcc, 0x61, 0xff, 0xff, 0x00, 0x01, 0x00]);

/** Gives a new file. `extension` without its dot. */
export function writeVbaProjectCopy(
  archive: Uint8Array,
  extension: string,
  changes: readonly VbaModuleChange[],
): Uint8Array {
  const root = openVbaBinary(macroProjectBytes(archive, extension));
  const project = storedProject(root);
  // These checks come before any planning, so a project that can't be edited is refused whatever
  // the changes are.
  assertOwnStreams(project.modules);
  assertVbaProjectWritable(root);
  assertSourceOnly(project.modules);
  // Stream names are used as steps of a path in `withStream`, where these two could be taken for
  // directions.
  if (project.modules.some(({ streamName }) => streamName === "." || streamName === ".."))
    throw new Error("VBA source stream paths must be ordinary stream names.");

  // The planner gets the names of everything in the VBA storage, not just of module streams, so
  // that a new stream can keep clear of entries such as `dir`.
  const plan = planStandardModuleChanges(project.modules, changes, streamNames(root));
  const bytes = writeCompound(withPlan(root, project, plan));
  if (bytes.length > largestBinary) throw new Error("Edited VBA project exceeds 8 MiB.");
  // The finished bytes are parsed again as if they came from a file. The archive is put together
  // after this has passed.
  assertWritten(readVbaBinary(bytes).modules, plan);
  return replaceMacroProjectBytes(archive, extension, bytes);
}

type VbaSourceEditing = {
  modules: string[]; // whose text may be edited
  manageableModules: string[]; // which may also be renamed and removed
  canManageStandardModules: boolean;
  reason: string; // why nothing may be edited; else empty
};

/** Never fails: whatever is in the way becomes the reason. */
export function vbaProjectEditingInfo(archive: Uint8Array, extension: string): VbaSourceEditing {
  try {
    const bytes = macroProjectBytes(archive, extension);
    const root = openVbaBinary(bytes);
    const { modules, codepage } = storedProject(root);
    assertOwnStreams(modules);
    assertVbaProjectWritable(root);
    // Called for its error alone: an unsupported code page is reported now and not at the first
    // edit.
    encoder(codepage);
    // A trial run that puts the same bytes back and drops the result. If the archive doesn't allow
    // its project to be replaced, the last step of `writeVbaProjectCopy` would fail, and this
    // tells so beforehand.
    replaceMacroProjectBytes(archive, extension, bytes);
    assertSourceOnly(modules);
    const writable = modules.filter(({ readOnly }) => !readOnly);
    const standard = writable.filter(({ type }) => type === "standard");
    return {
      modules: writable.map(({ name }) => name),
      manageableModules: standard.map(({ name }) => name),
      canManageStandardModules: true,
      reason: "",
    };
  } catch (error) {
    const reason = (error as Error).message;
    return { modules: [], manageableModules: [], canManageStandardModules: false, reason };
  }
}

function assertOwnStreams(modules: readonly StoredVbaModule[]): void {
  // Lower-cased, `Main` and `MAIN` leave one name for two modules. Writing one of them would then
  // overwrite the other's source.
  const names = new Set(modules.map(({ streamName }) => streamName.toLowerCase()));
  if (names.size < modules.length) throw new Error("Duplicate VBA module streams.");
}

/** Forms are more than their source, and classes and documents need their attributes. */
function assertSourceOnly(modules: readonly StoredVbaModule[]): void {
  if (modules.some(({ type }) => type === "form"))
    throw new Error("Projects containing VBA forms remain unchanged.");
  assertSourceIdentities(modules);
}

function streamNames(root: CompoundStorage): Set<string> {
  const storage = findEntry(root, "VBA");
  // Without a VBA storage the set is empty; no error is raised here.
  const entries = storage?.type === "storage" ? storage.entries : [];
  return new Set(entries.map(({ name }) => name.toLowerCase()));
}

function withPlan(
  root: CompoundStorage,
  project: StoredVbaProject,
  plan: readonly PlannedVbaModule[],
): CompoundStorage {
  const { modules, codepage, directoryLayout } = project;
  const encode = encoder(codepage);
  const dir = Buffer.from(decompressVba(findStream(root, "VBA", "dir")!.read()));
  const newDir = writeVbaModuleDirectory(dir, directoryLayout, plan, encode);
  // Originals are compared as objects and by position. Removing one module and adding another
  // keeps the count, but the new one has no original, so the lists are rewritten.
  const isListAsBefore =
    plan.length === modules.length &&
    plan.every(({ name, original }, at) => original === modules[at] && name === original?.name);

  let written = isListAsBefore ? root : withModuleLists(root, project, plan);
  // Unedited modules are written again too. The new directory puts each source at offset 0, so
  // whatever stood before it in the stream has to go.
  for (const { streamName, source } of plan)
    written = withStream(written, ["VBA", streamName], compressVba(encode(source)));
  written = withStream(written, ["VBA", "dir"], compressVba(newDir));
  // The pattern asks for at least one character after the prefix: `__SRP_0` is dropped, a bare
  // `__SRP_` would stay.
  written = withEntries(written, ({ name }) => !/^__SRP_./i.test(name));
  return withStream(written, ["VBA", "_VBA_PROJECT"], noCompiledCode);
}

/** With PROJECT and PROJECTwm as planned, and without the streams of removed modules. */
function withModuleLists(
  root: CompoundStorage,
  { modules, codepage }: StoredVbaProject,
  plan: readonly PlannedVbaModule[],
): CompoundStorage {
  const encode = encoder(codepage);
  const project = findStream(root, "PROJECT");
  // The size is checked before the stream is read.
  if (!project || project.size > largestMetadata)
    throw new Error("VBA project metadata is missing.");
  const text = decoder(codepage)(project.read());
  // Decoding and encoding must give back the same bytes. Otherwise rewriting a few lines would
  // also alter properties that nobody edited.
  if (!Buffer.from(encode(text)).equals(project.read()))
    throw new Error("This VBA project metadata cannot yet be rewritten byte-for-byte.");

  // Streams are compared, not module names: a renamed module keeps its stream and so isn't taken
  // for a removed one.
  const kept = new Set(plan.map(({ streamName }) => streamName.toLowerCase()));
  const removed = modules
    .filter(({ streamName }) => !kept.has(streamName.toLowerCase()))
    .map(({ streamName }) => findStream(root, "VBA", streamName));
  const lists = withStream(
    withStream(root, ["PROJECT"], encode(projectText(text, modules, plan))),
    ["PROJECTwm"],
    moduleNameMap(plan, encode),
  );
  // Entries are compared as objects, not by name. This relies on `withStream` passing on the
  // entries that it doesn't replace as the same objects that were found in `root`.
  return withEntries(lists, (entry) => !removed.some((stream) => stream === entry));
}

function assertWritten(
  modules: readonly StoredVbaModule[],
  plan: readonly PlannedVbaModule[],
): void {
  // With equal counts, `plan[at]` below exists for each module, and a module in the wrong place
  // shows up as a mismatch.
  if (modules.length !== plan.length) throw new Error("VBA module count changed.");
  modules.forEach(({ name, type, streamName, sourceOffset, source }, at) => {
    const planned = plan[at]!;
    // An offset other than 0 would mean that the reader looks for the source behind something else
    // in the stream.
    if (
      name !== planned.name ||
      type !== planned.type ||
      streamName !== planned.streamName ||
      sourceOffset !== 0 ||
      source !== planned.source
    )
      throw new Error("Edited VBA source failed its read-back check.");
  });
}
