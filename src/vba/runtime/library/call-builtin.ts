// The intrinsic functions: which names exist, and how a call reaches them.

import type { Argument } from "../../language/syntax-tree";
import { notBuilt } from "../not-built";
import type { BuiltinReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import type { VbaValue } from "../values/vba-value";

export const builtins: ReadonlySet<string> = new Set(["date", "time", "now", "timer"]);

export function builtinReference(name: string, stringReturn = false): BuiltinReference {
  return { tag: "reference", kind: "builtin", name, stringReturn };
}

/** Orders and counts the arguments, calls the function and gives its result its kind. */
export function callBuiltin(
  _session: SessionState,
  callee: BuiltinReference,
  _args: readonly Argument[],
  _frame: VbaFrame,
): VbaValue {
  return notBuilt(callee.name);
}
