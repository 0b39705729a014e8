// What the declarations tell about an expression before it is evaluated.

import type { Expression } from "../../language/syntax-tree";
import type { VbaRecordField } from "../../language/record-definition";
import { notBuilt } from "../not-built";
import type { SessionState, VbaFrame } from "../session-state";
import type { VbaInstance } from "./vba-instance";

/** Whether the expression is declared as the very class of this instance. */
export function earlyBound(
  _session: SessionState,
  _node: Expression,
  _frame: VbaFrame,
  _instance: VbaInstance,
): boolean {
  return notBuilt("earlyBound");
}

/** Whether the expression names the host object of a document module by its code name or Me. */
export function earlyHost(_session: SessionState, _node: Expression, _frame: VbaFrame): boolean {
  return false;
}

/** The field of a user-defined Type that the expression names, if it does. */
export function recordFieldDeclaration(
  _session: SessionState,
  _node: Expression,
  _frame: VbaFrame,
): VbaRecordField | undefined {
  return undefined;
}
