// The Err object: what the last trapped error was.

import type { Argument } from "../../language/syntax-tree";
import { notBuilt } from "../not-built";
import type { ErrState, SessionState, VbaFrame } from "../session-state";

export function clearErr(err: ErrState): void {
  Object.assign(err, { number: 0, description: "", source: "", helpfile: "", helpcontext: 0 });
}

/** Err.Raise and Err.Clear. */
export function callErrMethod(
  _session: SessionState,
  _name: "raise" | "clear",
  _args: readonly Argument[],
  _frame: VbaFrame,
): undefined {
  return notBuilt("Err");
}
