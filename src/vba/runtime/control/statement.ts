// Runs the simple statements.

import type { Declaration, Statement } from "../../language/syntax-tree";
import { lvalue } from "../evaluate/assignment-target";
import { callStatement } from "../evaluate/call-statement";
import { plain } from "../evaluate/scalar";
import { notBuilt } from "../not-built";
import type { SessionState, VbaFrame } from "../session-state";

/** So far calls and Let. */
export function runStatement(
  session: SessionState,
  node: Statement | Declaration,
  frame: VbaFrame,
): void {
  if (node.type === "invoke") callStatement(session, node, frame);
  else if (node.type === "assign" && !node.objectAssignment) {
    const value = plain(session, node.value, frame);
    lvalue(session, node.target, frame).set(value);
  } else if (node.type !== "dim" && node.type !== "empty") notBuilt(`The statement ${node.type}`);
}
