// The cell that an argument hands over, so that the callee may write into it. With and
// For Each hold on to one too. What has no storage gives a temporary cell.

import type { CallNode, Expression, MemberNode, NameNode } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import { functionName } from "../frame";
import { earlyBound, earlyHost } from "../objects/binding-time";
import { hostMember } from "../objects/host-members";
import type { VbaArray } from "../objects/vba-array";
import { classMember } from "../objects/vba-instance";
import { type Evaluated, isReference, type VbaReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import {
  isOfficeObject,
  isVbaArray,
  isVbaInstance,
  isVbaRecord,
  type VbaValue,
} from "../values/vba-value";
import { Element, Temporary } from "./cells";
import { evaluate, refuseVariantInstance } from "./evaluate";
import { enumBinding, variableOf } from "./find-cell";
import { arrayIndices, invoke } from "./invoke";
import { procedureReference } from "./meaning";
import { memberOf } from "./members";
import { moduleVariable } from "./module-members";
import { resolve, type Use } from "./resolve";
import { called } from "./scalar";

/** A cell, or something that is no value, such as a module or a procedure to be called. */
type Located = VbaBinding | VbaReference;

/**
 * A variable, an array element or a record field comes back as its own cell, and what the callee
 * writes there reaches the caller. Anything else is worked out and wrapped, so such a write ends
 * in the temporary cell.
 */
export function argumentBinding(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
): VbaBinding {
  const located = locate(session, node, frame, "value");
  return isCell(located) ? located : new Temporary(called(session, located, frame));
}

/** The object of a With block. It may also be a module or Err. */
export function withTarget(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
): { value: Evaluated; arrayLocks: readonly VbaArray[] } {
  const located = locate(session, node, frame, "value");
  // A module or Err is handed back as the reference it is, where `argumentBinding` would pass it
  // to `called`.
  if (!isCell(located)) return { value: located, arrayLocks: [] };
  return { value: located.get(), arrayLocks: located.arrayLocks ?? [] };
}

function isCell(located: Located): located is VbaBinding {
  // References carry a `tag` and cells don't; the checks in this module for procedures and fields
  // rest on that.
  return !("tag" in located);
}

const contentOf = (located: Located): Evaluated => (isCell(located) ? located.get() : located);
const locksOf = (located: Located) => (isCell(located) ? (located.arrayLocks ?? []) : []);

/**
 * Finds the storage behind an expression. Members and calls locate their own target through this
 * function first, so array locks found deep in a chain travel outwards. `use` is "callee" when
 * arguments follow, which keeps a procedure from being called too early.
 */
function locate(session: SessionState, node: Expression, frame: VbaFrame, use: Use): Located {
  switch (node.type) {
    case "with": {
      const value = evaluate(session, node, frame);
      // The object came out of the innermost With block, so the arrays that block holds on to are
      // passed along with it.
      const locks = frame.with.at(-1)?.arrayLocks ?? [];
      return isReference(value) ? value : new Temporary(value, locks);
    }
    case "name":
      return locateName(session, node, frame, use);
    case "member":
      return locateMember(session, node, frame, use);
    case "call":
      return locateCall(session, node, frame);
    default:
      return carried(session, evaluate(session, node, frame), frame, use);
  }
}

/** A procedure that isn't about to be called is called now. */
function carried(session: SessionState, value: Evaluated, frame: VbaFrame, use: Use): Located {
  if (!isReference(value)) return new Temporary(value);
  // Modules, Err and other references stay as they are, since there is nothing to run.
  const isCalled = value.kind === "procedure" || value.kind === "builtin";
  return isCalled && use !== "callee" ? new Temporary(invoke(session, value, [], frame)) : value;
}

function locateName(session: SessionState, node: NameNode, frame: VbaFrame, use: Use): Located {
  const { name, stringReturn } = node;
  // Within a function its own name is the variable for the result, but before parentheses it means
  // a recursive call. This has to come before the search for variables, which would find the
  // result.
  if (use === "callee" && name === functionName(frame))
    return procedureReference(frame.module, frame.procedure!);
  const cell = variableOf(session, frame, node) ?? enumBinding(session, frame.module, name);
  if (cell) return cell;
  const value = resolve(session, frame, name, use === "callee" ? use : "argument", stringReturn);
  // Without this second look, a name first met as an argument would hand over a temporary cell,
  // and what the callee writes would be lost.
  return variableOf(session, frame, node) ?? carried(session, value, frame, use); // a new name is a variable by now
}

function locateMember(session: SessionState, node: MemberNode, frame: VbaFrame, use: Use): Located {
  // The owner is wanted as a value even if the member is to be called, so a function in front of
  // the dot runs first.
  const owner = locate(session, node.target, frame, "value");
  const target = contentOf(owner);
  if (isVbaRecord(target)) return lockedField(target.binding(node.name), locksOf(owner));
  // Enumeration constants go before variables. A name that is neither, such as a procedure, goes
  // on to `memberOf` below.
  if (isReference(target) && target.kind === "module") {
    const cell =
      enumBinding(session, frame.module, node.name, target.module) ??
      moduleVariable(session, target.module, node.name, frame);
    if (cell) return cell;
  }
  if (isVbaInstance(target)) {
    const early = earlyBound(session, node.target, frame, target);
    const member = classMember(session, target, node.name, frame, "get", early);
    // A member with a tag is a procedure, so it is called now or kept for the caller, as `use`
    // says.
    if (!isCell(member)) return carried(session, member, frame, use);
    // Early bound, the callee may write into the field itself. Late bound, it gets the present
    // value in a temporary cell, and the field stays as it was.
    return early ? member : new Temporary(member.get());
  }
  if (isOfficeObject(target)) {
    const early = earlyHost(session, node.target, frame);
    const member = hostMember(session, target, node.name, frame, "get", early);
    // An Office property is read at once, so a callee that changes its argument doesn't write to
    // the document.
    if (member && isCell(member)) return new Temporary(member.get());
  }
  const value = memberOf(session, target, node, frame, use === "callee" ? use : "argument");
  return carried(session, value, frame, use);
}

/** A field of a record that lies in an array keeps that array in place. */
function lockedField(field: VbaBinding, locks: readonly VbaArray[]): VbaBinding {
  if (locks.length === 0) return field;
  return {
    kind: field.kind,
    storage: field.storage,
    isArray: field.isArray,
    fixed: field.fixed,
    arrayLocks: locks,
    // Reads and writes still go to the field of the record; the wrapper adds nothing but the
    // locks.
    peek: () => field.peek(),
    get: () => field.get(),
    set: (value: VbaValue) => field.set(value),
  };
}

function locateCall(session: SessionState, node: CallNode, frame: VbaFrame): Located {
  // Located as a callee so that a procedure isn't run without its arguments before `invoke` can
  // pass them.
  const owner = locate(session, node.target, frame, "callee");
  const target = contentOf(owner);
  refuseVariantInstance(session, node.target, frame, target);
  // Empty parentheses choose no element, so an array followed by them goes to `invoke` as well.
  if (!isVbaArray(target) || node.args.length === 0)
    return new Temporary(invoke(session, target, node.args, frame));
  const indices = arrayIndices(session, node.args, frame);
  target.offset(indices); // fails now when there is no such element
  const locks = locksOf(owner);
  // For `a(1).b(2)` the owner brings the lock on `a`, and the array in `b` is added, which gives
  // both. An array that is there already isn't listed twice.
  return new Element(target, indices, locks.includes(target) ? locks : [...locks, target]);
}
