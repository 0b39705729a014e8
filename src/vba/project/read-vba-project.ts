// Reads the macro project of an Office file as it runs: its source, its constants, and
// what its document modules belong to.

import { macroProjectBytes } from "../../core/office/macros/macro-project";
import { readOfficeArchive } from "../../core/office/zip/read-archive";
import type { VbaProject } from "../host";
import { readVbaHostBindings, storedSheetNames } from "./read-host-bindings";
import { readVbaBinary } from "./storage/read-project";

export type EmbeddedProject = VbaProject & {
  /** As stored, in the order of the sheets. Documents have none. */
  readonly sheetNames: readonly string[];
};

/** `extension` is that of the file, without its dot. */
export function readVbaProject(archive: Uint8Array, extension: string): EmbeddedProject {
  const { modules, compilerConstants } = readVbaBinary(macroProjectBytes(archive, extension));
  const files = readOfficeArchive(archive, { allowMacros: true });
  return {
    modules: modules.map(({ name, type, source }) => ({ name, type, source })),
    compilerConstants,
    hostBindings: readVbaHostBindings(files, extension, modules),
    sheetNames: storedSheetNames(files),
  };
}
