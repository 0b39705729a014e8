// The host of a run: does whatever is the same for the Office objects of all files. It finds
// members in the tables of the file, charges the budget, and refuses what isn't there.

import type { VbaHost, VbaOfficeObject } from "../host";
import { vbaFailure } from "../runtime/values/failures";
import { isOfficeObject, isVbaArray, type VbaValue } from "../runtime/values/vba-value";
import { applicationKind } from "./application";
import { officeObject, type FileObjects, type Member, type ObjectKind } from "./object-kinds";
import { officeUnitAvailable } from "./unit-conversions";

/** A member that has to be called, such as `Range` or `Select`. */
type Method = VbaOfficeObject & { readonly target: VbaOfficeObject; readonly name: string };

export function officeHost(file: FileObjects): VbaHost {
  const { run } = file;
  const isInDocument = run.kind === "document";
  const application = applicationKind(file, root);

  function kindOf(target: VbaOfficeObject): ObjectKind | undefined {
    return target.kind === "application" ? application : file.kinds.get(target.kind);
  }

  function root(name: string): VbaOfficeObject | undefined {
    if (officeUnitAvailable(name, isInDocument)) return method(run.application, name);
    if (name === "application") return run.application;
    assertKindOfFile(file, rootsOfOneKind.get(name));
    return file.root(name);
  }

  /** The member with the object that has it: rows, for instance, have the members of a range. */
  function find(target: VbaOfficeObject, name: string): Found | undefined {
    const kind = kindOf(target);
    const member = kind?.members.get(name) ?? kind?.memberOf?.(target, name);
    if (member) return { target, member };
    return kind?.standsFor && find(kind.standsFor(run, target), name);
  }

  function refusal(target: VbaOfficeObject, name: string, access: "read" | "write"): Error {
    const own = kindOf(target)?.refusal?.(name, access, target);
    if (own) return own;
    const ending = access === "read" ? "is not implemented." : "cannot be assigned in Tamwick yet.";
    return vbaFailure(`${target.kind}.`, name, ` ${ending}`);
  }

  function read(target: VbaValue, name: string): VbaValue {
    if (!isOfficeObject(target)) throw vbaFailure("Object required for ", name);
    run.tick();
    if (isMethod(target)) throw vbaFailure("This method needs to be called.");
    const found = find(target, name);
    if (found?.member.read) return found.member.read(run, found.target);
    if (found?.member.call) return method(found.target, name);
    throw refusal(target, name, "read");
  }

  function call(callee: VbaValue, args: readonly VbaValue[]): VbaValue {
    if (!isOfficeObject(callee)) throw vbaFailure("This value is not callable.");
    run.tick();
    if (isMethod(callee)) {
      const found = find(callee.target, callee.name);
      if (found?.member.call) return found.member.call(run, found.target, args);
      throw vbaFailure("Office method ", callee.name, " is not implemented.");
    }
    const kind = kindOf(callee);
    if (kind?.call) return kind.call(run, callee, args);
    throw vbaFailure("Unsupported Office call.");
  }

  return {
    root,
    read,
    call,
    moduleObject(binding) {
      assertKindOfFile(file, binding.kind === "sheet" ? "workbook" : binding.kind);
      const object = file.moduleObject(binding);
      if (!object) throw vbaFailure("Invalid VBA host object.");
      return object;
    },
    moduleRoot: (target, name) =>
      kindOf(target)?.moduleMembers?.includes(name) ? read(target, name) : undefined,
    write(target, name, value) {
      if (!isOfficeObject(target)) throw vbaFailure("Object required for ", name);
      run.tick();
      const found = isMethod(target) ? undefined : find(target, name);
      if (!found?.member.write) throw refusal(target, name, "write");
      found.member.write(run, found.target, value);
    },
    arguments: (callee) => {
      if (!isOfficeObject(callee)) return undefined;
      if (!isMethod(callee)) return kindOf(callee)?.takes;
      return find(callee.target, callee.name)?.member.takes;
    },
    scalar(value) {
      if (!isOfficeObject(value)) return value;
      if (isMethod(value)) return call(value, []);
      const kind = kindOf(value);
      return kind?.value ? kind.value(run, value) : value;
    },
    enumerate(value) {
      if (isVbaArray(value)) {
        if (!value.bounds) throw vbaFailure("Array has no dimensions.");
        return Array.from({ length: value.length }, (_, at) => value.valueAt(at));
      }
      const kind = isOfficeObject(value) ? kindOf(value) : undefined;
      if (!kind?.items) throw vbaFailure("This object cannot be enumerated yet.");
      return kind.items(run, value as VbaOfficeObject);
    },
    same: (one, other) =>
      one === other || (one.kind === other.kind && (kindOf(one)?.isSame?.(one, other) ?? false)),
    wordSelectionObject: () => file.wordSelectionObject?.(),
    adopt: (object) => file.adopt?.(object),
    result: () => ({ ...file.result(), changed: run.changed }),
  };
}

type Found = { target: VbaOfficeObject; member: Member };

const isMethod = (object: VbaOfficeObject): object is Method => object.kind === "method";

const method = (target: VbaOfficeObject, name: string) => officeObject("method", { target, name });

// --- Names of the wrong kind of file ----------------------------------------------

const rootsOfOneKind = new Map<string, "workbook" | "document">([
  ["activedocument", "document"],
  ["thisdocument", "document"],
  ["activeworkbook", "workbook"],
  ["thisworkbook", "workbook"],
  ["activesheet", "workbook"],
]);

function assertKindOfFile({ run }: FileObjects, kind: "workbook" | "document" | undefined): void {
  if (kind === undefined || kind === run.kind) return;
  const needed = kind === "workbook" ? "spreadsheet" : "document";
  throw vbaFailure(`This macro requires a ${needed}.`);
}
