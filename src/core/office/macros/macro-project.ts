// Gives the one VBA project in a file to those who read its source, and takes an
// edited project back.

import { assertWithinLimits } from "../limits";
import { rebindState } from "../state-part";
import { writeOfficeArchive } from "../zip/write-archive";
import { inspect, largestMacroFile, type MacroInspection } from "./inspect";
import { findStamp } from "./preservation-stamp";

const projectType = "application/vnd.ms-office.vbaproject";
const largestProject = 8 * 1024 * 1024;

/** A copy of the project's bytes. `extension` without its dot. */
export function macroProjectBytes(bytes: Uint8Array, extension: string): Uint8Array {
  const inspection = inspect(bytes, extension);
  const part = onlyProject(inspection);
  if (!part) throw new Error("Choose an Office file with one embedded VBA project.");
  return new Uint8Array(inspection.original.get(part)!);
}

/** The same file with another project. Nothing else in it changes but our own stamp. */
export function replaceMacroProjectBytes(
  bytes: Uint8Array,
  extension: string,
  project: Uint8Array,
): Uint8Array {
  const inspection = inspect(bytes, extension);
  const { original: files, contentType } = inspection;
  const part = onlyProject(inspection);
  if (!part || !(project instanceof Uint8Array) || project.length > largestProject)
    throw new Error("Choose one valid embedded VBA project.");
  for (const name of files.keys())
    if (/signature/i.test(name) || /signature/i.test(contentType(name) ?? ""))
      throw new Error(
        "Signed VBA projects remain unchanged. Save an unsigned copy in Office before editing source.",
      );
  const proof = findStamp(files);
  files.set(part, project);
  rebindState(files, proof);
  assertWithinLimits(files);
  const edited = writeOfficeArchive(files);
  if (edited.length > largestMacroFile) throw new Error("Edited Office file exceeds 10 MiB.");
  return edited;
}

function onlyProject({ parts, contentType }: MacroInspection): string | undefined {
  const projects = [...parts].filter((part) => contentType(part)?.toLowerCase() === projectType);
  return projects.length === 1 ? projects[0] : undefined;
}
