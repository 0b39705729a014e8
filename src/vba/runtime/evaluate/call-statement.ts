// Calls as statements: `Show a, b`, `Call Show(a)`, `Show (a)`.

import type { Argument, CallStatement, Expression } from "../../language/syntax-tree";
import { functionName } from "../frame";
import type { Evaluated } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import { calleeOf, evaluate } from "./evaluate";
import { invoke } from "./invoke";

export function callStatement(
  session: SessionState,
  { target, args, explicitCall }: CallStatement,
  frame: VbaFrame,
): void {
  if (target.type === "call" && args.length === 0) {
    const callee = calleeOf(session, target.target, frame);
    const byValue = !explicitCall && isProcedure(callee) && target.args.length === 1;
    invoke(session, callee, byValue ? target.args.map(parenthesized) : target.args, frame);
  } else invoke(session, statementCallee(session, target, frame), args, frame);
}

function isProcedure(callee: Evaluated): boolean {
  return typeof callee === "object" && callee.tag === "reference" && callee.kind === "procedure";
}

/** `Show (a)` hands over a copy. */
function parenthesized(node: Argument): Argument {
  return node.type === "omitted" || node.type === "namedArgument"
    ? node
    : { ...node, parenthesized: true };
}

/** A property is read first, since it may give what is to be called. */
function statementCallee(session: SessionState, target: Expression, frame: VbaFrame): Evaluated {
  const isOwnName = target.type === "name" && target.name === functionName(frame);
  if (isOwnName) return calleeOf(session, target, frame);
  return evaluate(session, target, frame, "statement");
}
