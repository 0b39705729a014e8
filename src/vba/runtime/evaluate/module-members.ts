// What a module shows when it is named: `Module1.Total`.

import type { VbaBinding } from "../binding";
import type { Evaluated } from "../references";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import { VbaError, vbaFailure } from "../values/failures";
import { enumMember } from "./find-cell";
import { procedureNamed } from "./meaning";
import { autoProperty, type Use } from "./resolve";

/** A variable or constant of the module, unless it has none of that name. */
export function moduleVariable(
  session: SessionState,
  module: VbaModule,
  name: string,
  frame: VbaFrame,
  refusal = "Private module variable is not accessible.",
): VbaBinding | undefined {
  const declared = session.names.modules.get(module.definition)!.variables.get(name);
  if (declared && declared.visibility !== "public" && !isWithin(frame, module))
    throw new VbaError(438, refusal);
  return declared && module.scope.get(name);
}

/** Whether the frame runs code of the module. */
function isWithin(frame: VbaFrame, module: VbaModule): boolean {
  return frame.module.definition === module.definition;
}

export function moduleMember(
  session: SessionState,
  module: VbaModule,
  name: string,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  const member = enumMember(session, frame.module, name, module);
  if (member) return member;
  const procedure = procedureNamed(session, module, name);
  if (procedure) {
    if (procedure.procedure.visibility === "private" && !isWithin(frame, module))
      throw new VbaError(438, "Private module procedure is not accessible.");
    return autoProperty(session, procedure, frame, use);
  }
  const cell = moduleVariable(session, module, name, frame);
  if (!cell) throw vbaFailure("Unsupported VBA member ", name);
  return cell.get();
}
