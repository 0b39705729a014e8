// Objects of the project's classes. Through a variable of an interface's type, an
// instance is seen as a view, which shows the members of the interface alone.

import type { VbaBinding } from "../binding";
import { notBuilt } from "../not-built";
import type { ProcedureReference } from "../references";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import type { VbaValue } from "../values/vba-value";

export type VbaInstance = {
  readonly tag: "instance";
  readonly module: VbaModule;
  /** Views only: what they show, and as which interface. */
  readonly target?: VbaInstance;
  readonly interfaceType?: string;
};

export type MemberMode = "get" | "let" | "set";

/** A field's cell or a procedure. */
export type ClassMember = VbaBinding | ProcedureReference;

/** The instance behind a view; any other value as it is. */
export function instanceTarget<Value>(value: Value): Value | VbaInstance {
  const target = (value as VbaInstance | undefined)?.target;
  return target?.tag === "instance" ? target : value;
}

/** A Dictionary, a Collection, or an instance of a class of the project. */
export function newInstance(_session: SessionState, _type: string, _frame: VbaFrame): VbaValue {
  return notBuilt("newInstance");
}

/** The instance as a variable of that class holds it, or error 13. */
export function instanceView(_instance: VbaInstance, _className: string): VbaInstance {
  return notBuilt("instanceView");
}

/** Whether the instance is of that class or implements it. */
export function isInstanceOf(_instance: VbaInstance, _className: string): boolean {
  return notBuilt("isInstanceOf");
}

export function classMember(
  _session: SessionState,
  _instance: VbaInstance,
  _member: string,
  _frame: VbaFrame,
  _mode: MemberMode,
  _early: boolean,
): ClassMember {
  return notBuilt("classMember");
}

export function defaultMember(
  _session: SessionState,
  _instance: VbaInstance,
  _frame: VbaFrame,
  _mode: MemberMode,
): ProcedureReference {
  return notBuilt("defaultMember");
}

/** The procedure of the default member for reading, before anything is checked. */
export function defaultProcedure(_instance: VbaInstance): ProcedureReference | undefined {
  return notBuilt("defaultProcedure");
}
