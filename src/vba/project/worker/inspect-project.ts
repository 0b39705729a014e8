// Tells what is in a project: its macros, its source, and what may be edited there.

import type { VbaInspectResult } from "../../../core/model/macro";
import type { VbaProject } from "../../host";
import { compileVbaProject } from "../../runtime/compile-project";
import { vbaProjectEditingInfo } from "../storage/write-project";
import type { VbaWorkerRequest } from "./messages";

export function inspectProject(project: VbaProject, request: VbaWorkerRequest): VbaInspectResult {
  return {
    ...runnableMacros(project),
    modules: project.modules.map(({ name, source = "" }) => ({ name, source })),
    compilerConstants: project.compilerConstants ?? {},
    sourceOnly: true,
    ...("archive" in request && {
      sourceEditing: vbaProjectEditingInfo(request.archive, request.extension),
    }),
  };
}

/** A project that doesn't compile has none, and the reason is part of the answer. */
function runnableMacros(project: VbaProject): Pick<VbaInspectResult, "entries" | "unsupported"> {
  try {
    return { entries: [...compileVbaProject(project).entries] };
  } catch (error) {
    return { entries: [], unsupported: (error as Error).message };
  }
}
