// How the Office objects of a file are described: a table of members for each kind of
// object. `office-host` asks these tables whatever a macro does with an object, charges
// the budget, and refuses what they don't know.

import type { VbaHostBinding, VbaHostResult, VbaOfficeObject } from "../host";
import { VbaError } from "../runtime/values/failures";
import type { VbaValue } from "../runtime/values/vba-value";
import type { OfficeRun } from "./office-run";

/** A property has `read`, and `write` if macros may set it. A method has `call`. */
export type Member<Run = OfficeRun, Target = VbaOfficeObject> = {
  read?(run: Run, target: Target): VbaValue;
  write?(run: Run, target: Target, value: VbaValue): void;
  /** Omitted arguments are Empty. */
  call?(run: Run, target: Target, args: readonly VbaValue[]): VbaValue;
  /** The arguments' names, in order. Without them, none can be given by name. */
  takes?: readonly string[];
};

/** By name in lower case. A Map has no `constructor` that a macro could find. */
type Members<Run = OfficeRun, Target = VbaOfficeObject> = ReadonlyMap<string, Member<Run, Target>>;

export type ObjectKind<Run = OfficeRun, Target = VbaOfficeObject> = {
  readonly members: Members<Run, Target>;
  /** Members that aren't in the table, since they differ from object to object. */
  memberOf?(target: Target, name: string): Member<Run, Target> | undefined;
  /** The object that answers for the members that this one doesn't have. */
  standsFor?(run: Run, target: Target): VbaOfficeObject;
  /** What code in the object's own module may leave the object out for. */
  readonly moduleMembers?: readonly string[];
  /** The object called directly, as in `Worksheets(1)`, with the names of its arguments. */
  call?(run: Run, target: Target, args: readonly VbaValue[]): VbaValue;
  readonly takes?: readonly string[];
  /** What the object is where a plain value is needed. */
  value?(run: Run, target: Target): VbaValue;
  /** What For Each goes through. */
  items?(run: Run, target: Target): readonly VbaValue[];
  /** Whether two different records of this kind are one object to a macro. */
  isSame?(one: Target, other: Target): boolean;
  /** What a macro is told about a member that isn't there, or can't be assigned. */
  refusal?(member: string, access: "read" | "write", target: Target): Error;
};

/** What one kind of file gives to its macros. */
export type FileObjects<Run extends OfficeRun = OfficeRun> = {
  readonly run: Run;
  readonly kinds: ReadonlyMap<string, ObjectKind<Run>>;
  /** What a name stands for wherever it is used, such as ActiveSheet. */
  root(name: string): VbaOfficeObject | undefined;
  /** The names among these that are members of the Application, too. */
  readonly applicationRoots: readonly string[];
  /** The object of a document module; nothing when the file has none of that kind. */
  moduleObject(binding: VbaHostBinding): VbaOfficeObject | undefined;
  /** Documents only; see `VbaHost`. */
  wordSelectionObject?(): VbaOfficeObject;
  adopt?(object: VbaOfficeObject): void;
  result(): Omit<VbaHostResult, "changed">;
};

export function members<Run, Target>(
  table: Readonly<Record<string, Member<Run, Target>>>,
): Members<Run, Target> {
  return new Map(Object.entries(table));
}

/** Makes an object of the file. Only this tag makes one, and no value of a macro carries it. */
export function officeObject<Kind extends string, Fields extends object>(
  kind: Kind,
  fields: Fields,
): { readonly tag: "office"; readonly kind: Kind } & Fields {
  return { tag: "office", kind, ...fields };
}

/** Every object answers these two, and most know what they belong to. */
export const ownerMembers = {
  application: readOnly((run: OfficeRun) => run.application),
  creator: readOnly((run: OfficeRun) => run.creator, 450),
};

export function readOnly<Run, Target>(
  read: (run: Run, target: Target) => VbaValue,
  error = 438,
): Member<Run, Target> {
  const write = () => {
    throw new VbaError(error);
  };
  return { read, write };
}
