// Plain values: what operators, typed variables and most functions get. Procedures are
// called for it, and objects give their default value.

import type { Argument, Expression } from "../../language/syntax-tree";
import { defaultMember, hasPlainDefault } from "../objects/vba-instance";
import { type Evaluated, isReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import { VbaError, vbaCompileError, vbaLimitError } from "../values/failures";
import {
  isObjectValue,
  isVbaDictionary,
  isVbaInstance,
  isVbaNothing,
  type VbaValue,
} from "../values/vba-value";
import { evaluate } from "./evaluate";
import { invoke } from "./invoke";
import { bounded } from "./kinds";

const longestChain = 32; // of default members that lead to each other

export function scalar(session: SessionState, value: Evaluated, frame: VbaFrame): VbaValue {
  if (typeof value !== "object") return bounded(value);
  if (value.tag === "number") return value;
  if (isVbaNothing(value)) throw new VbaError(91);
  let result = called(session, value, frame);
  for (let step = 0; isVbaInstance(result); step++) {
    if (step === longestChain) throw endlessDefaults();
    result = invoke(session, defaultMember(session, result, frame, "get"), [], frame);
  }
  if (isVbaNothing(result)) throw new VbaError(91);
  if (isVbaDictionary(result)) throw new VbaError(450);
  return bounded(session.host.scalar(result));
}

/** To be thrown. */
function endlessDefaults(): Error {
  return vbaLimitError("VBA default-member resolution limit reached; no changes were applied.");
}

/** A procedure's result. What can't be a value is refused. */
export function called(session: SessionState, value: Evaluated, frame: VbaFrame): VbaValue {
  if (!isReference(value)) return value;
  switch (value.kind) {
    case "procedure":
    case "builtin":
      return invoke(session, value, [], frame);
    case "module":
      throw vbaCompileError("Expected variable or procedure, not module");
    case "enumType":
      throw vbaCompileError("Expected variable or procedure, not Enum type");
    case "officeLibrary":
    case "vbaLibrary":
    case "vbaModule":
      throw vbaCompileError("An Office library cannot be used as a value");
    case "err":
      return session.err.number; // as in `If Err Then`
    default:
      throw new VbaError(13);
  }
}

/** The plain value of an expression. */
export function plain(session: SessionState, node: Argument, frame: VbaFrame): VbaValue {
  return scalar(session, evaluate(session, node, frame), frame);
}

/** The value of an argument that may be anything, with objects and arrays as they are. */
export function variantArgument(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
): VbaValue {
  return called(session, evaluate(session, node, frame), frame);
}

/** Stands for an object without a value of its own. */
export const objectMark = Symbol("object");

/** What IsEmpty, IsNull and their like look at. */
export function informationValue(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
): VbaValue | typeof objectMark {
  let value = variantArgument(session, node, frame);
  for (let step = 0; isVbaInstance(value); step++) {
    if (step === longestChain) throw endlessDefaults();
    if (!hasPlainDefault(session, value, frame)) return objectMark;
    value = invoke(session, defaultMember(session, value, frame, "get"), [], frame);
  }
  if (isObjectValue(value) && value.tag !== "office") return objectMark;
  const shown = bounded(session.host.scalar(value));
  return isObjectValue(shown) ? objectMark : shown;
}
