// The intrinsic functions: which names exist, and how a call reaches them.

import type { Argument } from "../../language/syntax-tree";
import { bounded } from "../evaluate/kinds";
import { type OrderedArguments, orderedArguments } from "../evaluate/ordered-arguments";
import { plain } from "../evaluate/scalar";
import type { BuiltinReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import { coerceNumeric } from "../values/conversions";
import { VbaError, vbaCompileError, vbaFailure } from "../values/failures";
import { text } from "../values/text";
import type { VbaValue } from "../values/vba-value";
import { arrayFunctions } from "./array-functions";
import {
  BuiltinCall,
  type BuiltinFunction,
  type OwnCall,
  type Signature,
  signatureOf,
} from "./builtin-function";
import { conversionFunctions } from "./conversion-functions";
import { clockText, dateFunctions } from "./date-functions";
import { financialFunctions, financialNamedArguments } from "./financial-functions";
import { formatFunctions } from "./format-functions";
import { informationFunctions } from "./information-functions";
import { interactionFunctions } from "./interaction-functions";
import { mathFunctions } from "./math-functions";
import { textFunctions } from "./text-functions";

/**
 * Gathers the tables of intrinsic functions into one map and runs calls against it.
 * builtinReference makes the reference that a later callBuiltin looks up by name. callBuiltin
 * orders the arguments, lets computed check and evaluate them, and then settles the kind of the
 * result. Signatures are worked out once, when the map is built, and serve both the ordering and
 * the counting of arguments.
 */
type KnownFunction = BuiltinFunction & { readonly signature: Signature };

/**
 * Names are keys exactly as the tables write them. If two tables had the same name, the later one
 * would win.
 */
const functions = new Map<string, KnownFunction>(
  [
    conversionFunctions,
    informationFunctions,
    interactionFunctions,
    arrayFunctions,
    textFunctions,
    dateFunctions,
    mathFunctions,
    formatFunctions,
    financialFunctions,
  ]
    .flatMap((table) => Object.entries(table))
    .map(([name, row]) => [name, { ...row, signature: signatureOf(row) }]),
);

export const builtins: ReadonlySet<string> = new Set(functions.keys());

export function builtinReference(name: string, stringReturn = false): BuiltinReference {
  // A name that isn't in the map fails here as well, but only when the dollar form was asked for.
  if (stringReturn && !functions.get(name)?.dollar)
    throw vbaCompileError("Invalid type declaration character for this intrinsic function.");
  return { tag: "reference", kind: "builtin", name, stringReturn };
}

/** Orders and counts the arguments, calls the function and gives its result its kind. */
export function callBuiltin(
  session: SessionState,
  callee: BuiltinReference,
  args: readonly Argument[],
  frame: VbaFrame,
): VbaValue {
  const { name, stringReturn } = callee;
  // The name must be one of builtins; nothing here catches an unknown one.
  const row = functions.get(name)!;
  const names = row.positional ? undefined : row.signature.names;
  const nodes = orderedArguments(financialNamedArguments(name, args), names);
  const result = bounded(computed(row, { session, frame, callee, nodes }));
  // The dollar form gives text. clockText is asked first, by name alone, and the computed result
  // is used only when it has no answer.
  if (stringReturn) return clockText(name) ?? text(result);
  // Only bare numbers get a kind here; LBound, for example, says long. Values that already carry
  // their kind pass unchanged.
  return typeof result === "number" ? coerceNumeric(row.gives ?? "double", result) : result;
}

function computed(row: KnownFunction, call: OwnCall): VbaValue {
  const { session, frame, nodes, callee } = call;
  // These rows are counted before any argument is evaluated. For the others evaluation comes
  // first, so an error in an argument is raised before a wrong count.
  if (row.dollar || "evaluate" in row) checkCount(row.signature, nodes);
  if ("evaluate" in row) return row.evaluate(call);
  const values = nodes.map((node) => node && plain(session, node, frame));
  // Must come before the count, which would answer an empty call with the plain error 450.
  if (row.needsArgument && nodes.length === 0)
    throw vbaFailure("", callee.name, " needs an argument.");
  checkCount(row.signature, nodes);
  return row.compute(new BuiltinCall(call, values));
}

function checkCount({ least, most }: Signature, nodes: OrderedArguments): void {
  const isComplete = nodes.length >= least && nodes.length <= most;
  // A required place that is there but empty also fails: Split(, ",") has two places, yet its
  // first is undefined.
  if (!isComplete || nodes.slice(0, least).includes(undefined)) throw new VbaError(450);
}
