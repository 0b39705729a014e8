// What a point reaches: members of objects, fields of records, and the contents of
// modules, Enum types and libraries.

import {
  constants,
  officeConstantModule,
  officeConstantName,
  officeEnumMember,
  officeEnumType,
} from "../../language/declarations/constants";
import type { MemberNode } from "../../language/syntax-tree";
import { builtinReference, builtins } from "../library/call-builtin";
import { vbaFunctionModule, vbaModuleFunction } from "../library/function-modules";
import { earlyBound, earlyHost } from "../objects/binding-time";
import { readHostMember } from "../objects/host-members";
import type { VbaCollection } from "../objects/vba-collection";
import { dictionaryCall } from "../objects/dictionary-members";
import type { VbaDictionary } from "../objects/vba-dictionary";
import { classMember, type VbaInstance } from "../objects/vba-instance";
import type { Evaluated, VbaReference } from "../references";
import type { ErrState, SessionState, VbaFrame } from "../session-state";
import { objectRequired, VbaError, vbaCompileError, vbaFailure } from "../values/failures";
import { longNumber } from "../values/numbers";
import { constantValue } from "./meaning";
import { moduleMember } from "./module-members";
import { autoProperty, intrinsicFunction, type Use } from "./resolve";

/** The member of a target that has been evaluated. */
export function memberOf(
  session: SessionState,
  target: Evaluated,
  node: MemberNode,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  if (target === undefined) throw objectRequired(node.name);
  if (typeof target === "object")
    switch (target.tag) {
      case "nothing":
        throw new VbaError(91);
      case "record":
        return target.binding(node.name).get();
      case "dictionary":
        return dictionaryMember(session, target, node.name, frame, use);
      case "collection":
        return collectionMember(target, node.name);
      case "instance":
        return instanceMember(session, target, node, frame, use);
      case "reference":
        return referenceMember(session, target, node, frame, use);
    }
  const early = earlyHost(session, node.target, frame);
  return readHostMember(session, target, node.name, frame, use, early);
}

// --- Objects of the runtime -----------------------------------------------------

const dictionaryMembers = new Set(
  "count comparemode keys items add exists remove removeall item".split(" "),
);
const dictionaryValues = new Set(["count", "comparemode", "keys", "items"]);

function dictionaryMember(
  session: SessionState,
  dictionary: VbaDictionary,
  name: string,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  if (!dictionaryMembers.has(name)) throw new VbaError(438);
  if (use !== "callee" && dictionaryValues.has(name))
    return dictionaryCall(session, dictionary, name, [], frame);
  return { tag: "reference", kind: "dictionaryMethod", dictionary, name };
}

function collectionMember(collection: VbaCollection, name: string): Evaluated {
  if (name === "count") return longNumber(collection.count);
  if (!["add", "item", "remove"].includes(name)) throw new VbaError(438);
  return { tag: "reference", kind: "collectionMethod", collection, name };
}

function instanceMember(
  session: SessionState,
  instance: VbaInstance,
  { target, name }: MemberNode,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  const early = earlyBound(session, target, frame, instance);
  const member = classMember(session, instance, name, frame, "get", early);
  return "tag" in member ? autoProperty(session, member, frame, use) : member.get();
}

// --- What is no value -----------------------------------------------------------

function referenceMember(
  session: SessionState,
  target: VbaReference,
  node: MemberNode,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  const { name } = node;
  switch (target.kind) {
    case "module":
      return moduleMember(session, target.module, name, frame, use);
    case "enumType": {
      const member = target.enumeration.members.find((one) => one.name === name);
      if (member?.resolvedValue) return member.resolvedValue;
      throw vbaFailure("Unknown VBA enumeration member ", name);
    }
    case "officeLibrary":
      return officeLibraryMember(target.library, name);
    case "vbaLibrary":
      return vbaLibraryMember(session, node, frame, use) ?? unsupported(name);
    case "vbaModule":
      return vbaModuleMember(session, target.module, node, frame, use);
    case "err":
      return errMember(session.err, name);
    case "debug":
      return name === "print" ? { tag: "reference", kind: "debugPrint" } : unsupported(name);
    default:
      return unsupported(name);
  }
}

function unsupported(name: string): never {
  throw vbaFailure("Unsupported VBA member ", name);
}

function officeLibraryMember(library: "word" | "excel", name: string): Evaluated {
  const enumeration = officeEnumType(`${library}.${name}`);
  if (enumeration) return { tag: "reference", kind: "enumType", enumeration };
  const member = officeEnumMember(library, name);
  if (member) return member;
  if (name.startsWith(library === "word" ? "wd" : "xl") && officeConstantName(name))
    return constantValue(name);
  throw vbaCompileError(`Unknown or unsupported Office constant or enumeration ${name}`);
}

function vbaLibraryMember(
  session: SessionState,
  { name, stringReturn }: MemberNode,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  const enumeration = officeEnumType(`vba.${name}`);
  if (enumeration) return { tag: "reference", kind: "enumType", enumeration };
  const module = officeConstantModule("vba", name) ?? vbaFunctionModule(name);
  if (module) return { tag: "reference", kind: "vbaModule", module };
  if (name.startsWith("vb") && constants.has(name)) return constantValue(name);
  if (name === "array") return { ...builtinReference(name, stringReturn), zeroBased: true };
  return builtins.has(name)
    ? intrinsicFunction(session, name, frame, use, stringReturn)
    : undefined;
}

function vbaModuleMember(
  session: SessionState,
  module: Extract<VbaReference, { kind: "vbaModule" }>["module"],
  { name, stringReturn }: MemberNode,
  frame: VbaFrame,
  use: Use,
): Evaluated {
  if ("displayName" in module) {
    if (module.members.some((member) => member.name === name)) return constantValue(name);
    throw vbaCompileError(`Unknown VBA constant module member ${name}`);
  }
  if (vbaModuleFunction(module, name, stringReturn) && builtins.has(name))
    return intrinsicFunction(session, name, frame, use, stringReturn);
  throw vbaCompileError(`Unknown or unsupported VBA function module member ${name}`);
}

const errFields = new Set(["number", "description", "source", "helpfile", "helpcontext"]);

export function isErrField(name: string): name is keyof ErrState {
  return errFields.has(name);
}

function errMember(err: ErrState, name: string): Evaluated {
  if (isErrField(name)) return err[name];
  if (name === "raise" || name === "clear") return { tag: "reference", kind: "errMethod", name };
  return unsupported(name);
}
