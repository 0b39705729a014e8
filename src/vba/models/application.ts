// The Application object, which is the same for every kind of file but for the names that
// lead to the file.

import type { VbaOfficeObject } from "../host";
import { vbaFailure } from "../runtime/values/failures";
import type { VbaValue } from "../runtime/values/vba-value";
import {
  members,
  ownerMembers,
  readOnly,
  type FileObjects,
  type Member,
  type ObjectKind,
} from "./object-kinds";
import {
  officeUnitArguments,
  officeUnitAvailable,
  officeUnitNames,
  officeUnitValue,
} from "./unit-conversions";

/** Names of one kind of file are members everywhere, and say there what they need. */
const fileNames = [
  "activeworkbook",
  "thisworkbook",
  "activesheet",
  "activedocument",
  "thisdocument",
];

export function applicationKind(
  { run, applicationRoots }: FileObjects,
  root: (name: string) => VbaOfficeObject | undefined,
): ObjectKind {
  const isInDocument = run.kind === "document";
  const table: Record<string, Member> = {
    ...ownerMembers,
    parent: readOnly(() => run.application),
  };
  for (const flag of run.flags.keys()) table[flag] = flagMember(flag);
  for (const name of [...fileNames, ...applicationRoots]) table[name] = { read: () => root(name) };
  for (const name of officeUnitNames)
    if (officeUnitAvailable(name, isInDocument))
      table[name] = {
        call: (_run, _target, args) => officeUnitValue(name, args, isInDocument),
        takes: officeUnitArguments(name),
      };
  return {
    members: members(table),
    isSame: () => true,
    refusal: (member, access) =>
      access === "read"
        ? vbaFailure("Application.", member, " is not implemented.")
        : vbaFailure("application.", member, " cannot be assigned in Tamwick yet."),
  };
}

function flagMember(name: string): Member {
  return {
    read: ({ flags }) => flags.get(name),
    write: ({ flags }, _target, value) => {
      flags.set(name, officeBoolean(value, "Use a Boolean value."));
    },
  };
}

/** True, False, or a number that stands for them. */
export function officeBoolean(value: VbaValue, sentence: string): boolean {
  if (value === true || value === -1) return true;
  if (value === false || value === 0) return false;
  throw vbaFailure(sentence);
}
