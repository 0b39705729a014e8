// Members of Office objects. The public procedures and variables of a document module
// are members of the object it belongs to, before the object's own.

import type { VbaHostBinding } from "../../host";
import type { VbaBinding } from "../binding";
import { throughCell } from "../evaluate/cells";
import { assignProperty } from "../evaluate/default-binding";
import { invoke } from "../evaluate/invoke";
import { procedureNamed } from "../evaluate/meaning";
import { autoProperty, type Use } from "../evaluate/resolve";
import type { Evaluated } from "../references";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import { numericForOffice } from "../values/conversions";
import { VbaError, vbaCompileError, vbaFailure } from "../values/failures";
import {
  isOfficeObject,
  isVbaArray,
  isVbaErrorValue,
  isVbaNull,
  isVbaRecord,
  type VbaValue,
} from "../values/vba-value";
import { VbaArray } from "./vba-array";
import type { ClassMember, MemberMode } from "./vba-instance";

/** Gives each document module the object it stands for. Called as a run begins. */
export function bindHostModules(session: SessionState): void {
  session.hostModules.clear();
  for (const module of session.modules.values()) {
    const { hostBinding } = module.definition;
    if (!hostBinding) continue;
    const binding = currentBinding(session, module, hostBinding);
    session.hostModules.set(module, session.host.moduleObject(binding));
  }
}

/** Worksheets may have been renamed, by the user or by the macro before. */
function currentBinding(
  { currentSheetAliases, hostSheetNames }: SessionState,
  module: VbaModule,
  binding: VbaHostBinding,
): VbaHostBinding {
  if (binding.kind !== "sheet") return binding;
  const alias = currentSheetAliases.get(binding.sheetName.toLowerCase());
  const sheetName = alias ?? hostSheetNames.get(module) ?? binding.sheetName;
  return { kind: "sheet", sheetName };
}

/** The document module that belongs to the object. */
export function hostModuleOf(session: SessionState, object: VbaValue): VbaModule | undefined {
  if (!isOfficeObject(object)) return undefined;
  for (const [module, host] of session.hostModules)
    if (session.host.same(host, object)) return module;
  return undefined;
}

/** What the code of the object's module has under that name, if anything. */
export function hostMember(
  session: SessionState,
  object: VbaValue,
  name: string,
  _frame: VbaFrame,
  mode: MemberMode,
  early: boolean,
): ClassMember | undefined {
  const module = session.hostModules.size > 0 ? hostModuleOf(session, object) : undefined;
  if (!module) return undefined;
  const { variables, procedures } = session.names.modules.get(module.definition)!;
  const declared = variables.get(name);
  const field = declared && module.scope.get(name);
  if (field) return declared.visibility === "public" ? field : refuse(name, early);
  if (!procedures.has(name)) return undefined;
  const found = procedureNamed(session, module, name, mode === "get" ? undefined : mode);
  return found?.procedure.visibility === "public" ? found : refuse(name, early);
}

function refuse(name: string, early: boolean): never {
  if (early) throw vbaCompileError(`Method or data member not found: ${name}`);
  throw new VbaError(438, "Private host member is not accessible.");
}

/** The name of the module, for a workbook or a worksheet that has one. */
function codeName(session: SessionState, object: VbaValue, name: string): string | undefined {
  if (name !== "codename" || !isOfficeObject(object)) return undefined;
  if (object.kind !== "workbook" && object.kind !== "sheet") return undefined;
  return hostModuleOf(session, object)?.definition.name;
}

export function readHostMember(
  session: SessionState,
  object: VbaValue,
  name: string,
  frame: VbaFrame,
  use: Use,
  early: boolean,
): Evaluated {
  const member = hostMember(session, object, name, frame, "get", early);
  if (!member) return codeName(session, object, name) ?? session.host.read(object, name);
  if (!("tag" in member)) return member.get();
  return autoProperty(session, member, frame, use);
}

export function hostMemberBinding(
  session: SessionState,
  object: VbaValue,
  name: string,
  frame: VbaFrame,
  objectAssignment: boolean,
  early: boolean,
): VbaBinding {
  const mode = objectAssignment ? "set" : "let";
  const writer = hostMember(session, object, name, frame, mode, early);
  if (writer && !("tag" in writer)) return writer;
  if (writer)
    return throughCell(
      () => {
        const reader = hostMember(session, object, name, frame, "get", early) as typeof writer;
        return invoke(session, reader, [], frame);
      },
      (value) => assignProperty(session, writer, [], value, frame),
    );
  if (codeName(session, object, name) !== undefined)
    throw new VbaError(450, "Host code names are read-only.");
  return throughCell(
    () => session.host.read(object, name),
    (value) => session.host.write(object, name, value),
  );
}

/** A value as the object model takes it: `data` keeps kinds of numbers, as cells do. */
export function forOffice(value: VbaValue, data = false, errorData = false): VbaValue {
  if (isVbaRecord(value))
    throw vbaFailure(
      "Writing an entire VBA Type into an Office value is not implemented; use its fields.",
    );
  if (isVbaNull(value)) throw new VbaError(94);
  if (isVbaErrorValue(value) && !data && !errorData) throw new VbaError(13);
  if (isVbaArray(value)) return officeArray(value, data, errorData);
  return data ? value : numericForOffice(value);
}

function officeArray(array: VbaArray, data: boolean, errorData: boolean): VbaArray {
  const { bounds, kind } = array;
  let position = 0;
  const next = () => forOffice(array.valueAt(position++), data, errorData);
  return bounds ? VbaArray.filled(bounds, kind, next) : new VbaArray(undefined, kind);
}
