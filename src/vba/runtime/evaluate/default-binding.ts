// Cells over the default member of an instance, and how values reach properties.

import type { Argument, LiteralNode } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import { defaultMember, type VbaInstance } from "../objects/vba-instance";
import type { ProcedureReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import type { VbaValue } from "../values/vba-value";
import { throughCell } from "./cells";
import { invoke } from "./invoke";

/** Wraps a value that is in hand, to pass it where an expression is expected. */
export function literal(value: VbaValue): LiteralNode {
  return { type: "literal", value };
}

/** Calls a Property Let or Set: the value follows the index arguments, under its own name. */
export function assignProperty(
  session: SessionState,
  property: ProcedureReference,
  args: readonly Argument[],
  value: VbaValue,
  frame: VbaFrame,
): void {
  const { name } = (property.contract ?? property.procedure).params.at(-1)!;
  const last: Argument = { type: "namedArgument", name, value: literal(value) };
  invoke(session, property, [...args, last], frame);
}

export function defaultBinding(
  session: SessionState,
  instance: VbaInstance,
  args: readonly Argument[],
  frame: VbaFrame,
  objectAssignment: boolean,
): VbaBinding {
  const member = (mode: "get" | "let" | "set") => defaultMember(session, instance, frame, mode);
  return throughCell(
    () => invoke(session, member("get"), args, frame),
    (value) =>
      assignProperty(session, member(objectAssignment ? "set" : "let"), args, value, frame),
  );
}
