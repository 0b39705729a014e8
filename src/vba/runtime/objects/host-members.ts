// Members of Office objects. The public procedures and variables of a document module
// are members of the object it belongs to, before the object's own.

import type { VbaOfficeObject } from "../../host";
import type { VbaBinding } from "../binding";
import { notBuilt } from "../not-built";
import type { Evaluated } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import type { VbaValue } from "../values/vba-value";
import type { ClassMember, MemberMode } from "./vba-instance";

/** Gives each document module the object it stands for. Called as a run begins. */
export function bindHostModules(_session: SessionState): void {}

/** What the code of the object's module has under that name, if anything. */
export function hostMember(
  _session: SessionState,
  _object: VbaOfficeObject,
  _member: string,
  _frame: VbaFrame,
  _mode: MemberMode,
  _early: boolean,
): ClassMember | undefined {
  return notBuilt("hostMember");
}

export function readHostMember(
  session: SessionState,
  object: VbaValue,
  member: string,
  _frame: VbaFrame,
  _asCallee: boolean,
  _early: boolean,
): Evaluated {
  return session.host.read(object, member);
}

export function hostMemberBinding(
  _session: SessionState,
  _object: VbaValue,
  _member: string,
  _frame: VbaFrame,
  _objectAssignment: boolean,
  _early: boolean,
): VbaBinding {
  return notBuilt("hostMemberBinding");
}

/** A value as the object model takes it. */
export function forOffice(value: VbaValue, _data = false, _errorData = false): VbaValue {
  return value;
}
