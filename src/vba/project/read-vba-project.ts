// Reads the macro project of an Office file as it runs: its source, its constants, and
// what its document modules belong to.

import { macroProjectBytes } from "../../core/office/macros/macro-project";
import type { VbaProject } from "../host";
import { readVbaHostBindings } from "./read-host-bindings";
import { readVbaBinary } from "./storage/read-project";

/** `extension` is that of the file, without its dot. */
export function readVbaProject(archive: Uint8Array, extension: string): VbaProject {
  const { modules, compilerConstants } = readVbaBinary(macroProjectBytes(archive, extension));
  return {
    modules: modules.map(({ name, type, source }) => ({ name, type, source })),
    compilerConstants,
    hostBindings: readVbaHostBindings(archive, extension, modules),
  };
}
