// Evaluates expressions. Each node costs one unit of the run's budget.

import type { Argument, CallNode, Expression } from "../../language/syntax-tree";
import { functionName } from "../frame";
import { newInstance } from "../objects/vba-instance";
import type { Evaluated } from "../references";
import { type SessionState, tick, type VbaFrame } from "../session-state";
import { numericLiteral } from "../values/conversions";
import { coerceDate } from "../values/dates";
import { VbaError, vbaFailure } from "../values/failures";
import { isVbaInstance } from "../values/vba-value";
import { variableOf } from "./find-cell";
import { invoke } from "./invoke";
import { isVariantKind } from "./kinds";
import { procedureReference } from "./meaning";
import { memberOf } from "./members";
import { binary, unary } from "./operators";
import { resolve, type Use } from "./resolve";
import { typeOf } from "./type-of";

/** A value, or what has none, such as a procedure that is about to be called. */
export function evaluate(
  session: SessionState,
  node: Argument,
  frame: VbaFrame,
  use: Use = "value",
): Evaluated {
  const value = evaluated(session, node, frame, use);
  // Whatever only this instruction holds lives until the instruction ends.
  if (session.lifecycleEnabled && typeof value === "object" && value.tag !== "number")
    frame.transients.push(value);
  return value;
}

function evaluated(session: SessionState, node: Argument, frame: VbaFrame, use: Use): Evaluated {
  if (node.type === "typeOf") return typeOf(session, node, frame);
  tick(session);
  switch (node.type) {
    case "name": {
      const cell = variableOf(session, frame, node);
      return cell ? cell.get() : resolve(session, frame, node.name, use, node.stringReturn);
    }
    case "numeric":
      return (node.value ??= numericLiteral(node.raw, node.kind));
    case "binary":
      return binary(session, node, frame);
    case "member":
      return memberOf(session, evaluate(session, node.target, frame), node, frame, use);
    case "call":
      return callExpression(session, node, frame);
    case "literal":
      return node.value;
    case "unary":
      return unary(session, node, frame);
    case "with":
      return withObject(frame);
    case "new":
      return newInstance(session, node.name, frame);
    case "date":
      return coerceDate(node.raw);
    default:
      throw vbaFailure("Unknown VBA expression.");
  }
}

function callExpression(session: SessionState, { target, args }: CallNode, frame: VbaFrame) {
  return invoke(session, calleeOf(session, target, frame), args, frame);
}

/** What a call calls. Inside a function, its own name calls it again. */
export function calleeOf(session: SessionState, target: Expression, frame: VbaFrame): Evaluated {
  if (target.type === "name" && target.name === functionName(frame))
    return procedureReference(frame.module, frame.procedure!);
  const callee = evaluate(session, target, frame, "callee");
  refuseVariantInstance(session, target, frame, callee);
  return callee;
}

/** An instance has no default member with arguments for whoever holds it in a Variant. */
export function refuseVariantInstance(
  session: SessionState,
  target: Expression,
  frame: VbaFrame,
  callee: Evaluated,
): void {
  if (target.type !== "name" || !isVbaInstance(callee)) return;
  const cell = variableOf(session, frame, target);
  if (cell && isVariantKind(cell.kind)) throw new VbaError(9);
}

function withObject(frame: VbaFrame): Evaluated {
  const value = frame.with.at(-1)?.value;
  if (!value) throw new VbaError(91);
  return value;
}
