// The Scripting Dictionary, and how code reaches its members.

import type { Argument } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import { notBuilt } from "../not-built";
import type { SessionState, VbaFrame } from "../session-state";
import type { VbaValue } from "../values/vba-value";

export class VbaDictionary {
  readonly tag = "dictionary";
  version = 0;

  get count(): number {
    return notBuilt("VbaDictionary.count");
  }
}

/** `dictionary.member(args)`; the default member is "item". */
export function dictionaryCall(
  _session: SessionState,
  _dictionary: VbaDictionary,
  _member: string,
  _args: readonly Argument[],
  _frame: VbaFrame,
): VbaValue {
  return notBuilt("dictionaryCall");
}

/** The cell of `dictionary.member(args) = value`. */
export function dictionaryBinding(
  _session: SessionState,
  _dictionary: VbaDictionary,
  _member: string,
  _args: readonly Argument[],
  _frame: VbaFrame,
  _objectAssignment: boolean,
): VbaBinding {
  return notBuilt("dictionaryBinding");
}
