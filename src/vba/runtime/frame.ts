// Frames: what runs now, and with which variables.

import type { VbaCompiledProcedure } from "./compiled-project";
import { VbaScope } from "./binding";
import type { VbaFrame, VbaModule } from "./session-state";

export function procedureFrame(module: VbaModule, procedure: VbaCompiledProcedure): VbaFrame {
  return frame(module, new VbaScope(procedure.layout), procedure);
}

/** For the declarations of a module, whose variables are the module's own. */
export function declarationFrame(module: VbaModule): VbaFrame {
  return frame(module, module.scope);
}

/** For code that only stands in a module, with no variables of its own. */
export function moduleFrame(module: VbaModule): VbaFrame {
  return frame(module, new VbaScope(module.definition.layout));
}

function frame(module: VbaModule, locals: VbaScope, procedure?: VbaCompiledProcedure): VbaFrame {
  return { module, procedure, locals, with: [], constants: new Set(), transients: [] };
}

/** The name under which a running Function or Property Get keeps its result. */
export function functionName({ procedure }: VbaFrame): string | undefined {
  return procedure?.kind === "function" ? procedure.name : undefined;
}
