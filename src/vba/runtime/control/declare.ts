// The variables of a body, which all exist before its first statement runs.

import type { Statement } from "../../language/syntax-tree";
import { statementsIn } from "../../language/tree-walk";
import { declareItem, persistentBinding } from "../evaluate/variables";
import type { SessionState, VbaFrame } from "../session-state";

export function declare(session: SessionState, body: readonly Statement[], frame: VbaFrame): void {
  for (const statement of statementsIn(body)) {
    if (statement.type !== "dim" || statement.constant) continue;
    const lasts = statement.static || frame.procedure?.static;
    for (const item of statement.items)
      if (lasts) persistentBinding(frame, item.name, () => declareItem(session, item, frame));
      else declareItem(session, item, frame);
  }
}
