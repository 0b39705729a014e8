// The one way in which anything is called: procedures, intrinsic functions, methods,
// elements of arrays, and members of Office objects. The arguments arrive as they are
// written, and each callee evaluates them as it needs to.

import type { Argument } from "../../language/syntax-tree";
import { callErrMethod } from "../control/err-object";
import { callBuiltin } from "../library/call-builtin";
import { callCollectionMethod, collectionItem } from "../objects/collection-members";
import { dictionaryCall } from "../objects/dictionary-members";
import { defaultMember } from "../objects/vba-instance";
import type { Evaluated, VbaReference } from "../references";
import { type SessionState, tick, type VbaFrame } from "../session-state";
import { numericNumber } from "../values/conversions";
import { VbaError, vbaFailure } from "../values/failures";
import { roundEven } from "../values/ratios";
import type { VbaValue } from "../values/vba-value";
import { callProcedure } from "./call-procedure";
import { debugPrint } from "./debug-print";
import { evaluate } from "./evaluate";
import { bounded } from "./kinds";
import { orderedArguments } from "./ordered-arguments";
import { called, plain } from "./scalar";

/** Gives Empty for whatever has no result. The arguments are evaluated in the caller's frame. */
export function invoke(
  session: SessionState,
  callee: Evaluated,
  args: readonly Argument[],
  caller: VbaFrame,
): VbaValue {
  tick(session);
  if (callee === undefined) throw new VbaError(13);
  if (typeof callee === "object")
    switch (callee.tag) {
      case "reference":
        return invokeReference(session, callee, args, caller);
      case "array":
        return args.length > 0 ? callee.get(arrayIndices(session, args, caller)) : callee;
      case "nothing":
        throw new VbaError(91);
      case "dictionary":
        return dictionaryCall(session, callee, "item", args, caller);
      case "collection":
        return collectionItem(session, callee, args, caller);
      case "instance":
        return invoke(session, defaultMember(session, callee, caller, "get"), args, caller);
    }
  return callHost(session, callee, args, caller);
}

function invokeReference(
  session: SessionState,
  callee: VbaReference,
  args: readonly Argument[],
  caller: VbaFrame,
): VbaValue {
  switch (callee.kind) {
    case "procedure":
      return callProcedure(session, callee, args, caller);
    case "builtin":
      return callBuiltin(session, callee, args, caller);
    case "dictionaryMethod":
      return dictionaryCall(session, callee.dictionary, callee.name, args, caller);
    case "collectionMethod":
      return callCollectionMethod(session, callee, args, caller);
    case "errMethod":
      return callErrMethod(session, callee.name, args, caller);
    case "debugPrint":
      return debugPrint(session, args, caller);
    default:
      throw vbaFailure("This VBA value is not callable.");
  }
}

/** Each index a whole number, a half rounded to the even one. */
export function arrayIndices(
  session: SessionState,
  args: readonly Argument[],
  frame: VbaFrame,
): number[] {
  return orderedArguments(args, undefined).map((node) =>
    roundEven(numericNumber(node && plain(session, node, frame))),
  );
}

/** Members of Office objects, whose arguments may be objects. */
function callHost(
  session: SessionState,
  callee: VbaValue,
  args: readonly Argument[],
  caller: VbaFrame,
): VbaValue {
  const order = orderedArguments(args, session.host.arguments(callee));
  const values = order.map(
    (node) => node && called(session, evaluate(session, node, caller), caller),
  );
  return bounded(session.host.call(callee, values));
}
