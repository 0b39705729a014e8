// The project that a worker is about, wherever its code comes from.

import type { VbaProject } from "../../host";
import { readVbaProject, type EmbeddedProject } from "../read-vba-project";
import { writeVbaProjectCopy } from "../storage/write-project";
import type { VbaWorkerRequest } from "./messages";

const customModule = "TamwickMacro";

export function projectOf(request: VbaWorkerRequest): VbaProject | EmbeddedProject {
  if ("archive" in request) {
    const { archive, extension } = request;
    const edited =
      request.operation === "inspect" && request.changes
        ? writeVbaProjectCopy(archive, extension, request.changes)
        : archive;
    return readVbaProject(edited, extension);
  }
  if ("modules" in request) {
    const { modules, compilerConstants } = request;
    return { modules, compilerConstants };
  }
  return { modules: [{ name: customModule, type: "standard", source: request.source }] };
}
