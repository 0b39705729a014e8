// The variables of a procedure, which all exist before its first statement runs.

import type { VbaCompiledProcedure } from "../compiled-project";
import { declareItem, persistentBinding } from "../evaluate/variables";
import type { SessionState, VbaFrame } from "../session-state";

export function declare(
  session: SessionState,
  { variables, static: allLast }: VbaCompiledProcedure,
  frame: VbaFrame,
): void {
  for (const { items, static: last } of variables)
    for (const item of items)
      if (last || allLast)
        persistentBinding(frame, item.name, () => declareItem(session, item, frame));
      else declareItem(session, item, frame);
}
