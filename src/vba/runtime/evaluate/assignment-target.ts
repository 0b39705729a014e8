// The cell that an assignment writes to.

import type { CallNode, Expression, MemberNode, NameNode } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import { functionName } from "../frame";
import { earlyBound, earlyHost } from "../objects/binding-time";
import { hostMember, hostMemberBinding } from "../objects/host-members";
import { dictionaryBinding } from "../objects/dictionary-members";
import { classMember, type MemberMode, type VbaInstance } from "../objects/vba-instance";
import { type Evaluated, isReference } from "../references";
import { type ErrState, type SessionState, tick, type VbaFrame } from "../session-state";
import { numericNumber } from "../values/conversions";
import { objectRequired, VbaError, vbaCompileError, vbaFailure } from "../values/failures";
import { text } from "../values/text";
import {
  isOfficeObject,
  isVbaArray,
  isVbaDictionary,
  isVbaInstance,
  isVbaNothing,
  isVbaRecord,
  type VbaValue,
} from "../values/vba-value";
import { Element, throughCell } from "./cells";
import { assignProperty, defaultBinding } from "./default-binding";
import { evaluate, refuseVariantInstance } from "./evaluate";
import { enumBinding, variable, variableOf } from "./find-cell";
import { arrayIndices, invoke } from "./invoke";
import { classNamed, isDictionaryKind, isObjectKind, isVariantKind } from "./kinds";
import { procedureNamed } from "./meaning";
import { isErrField, memberOf } from "./members";
import { midStatementBinding } from "./mid-statement";
import { moduleVariable } from "./module-members";

/** How the assignment is written: `create` for a name that ReDim declares, `set` with Set. */
type TargetOptions = { readonly create?: boolean; readonly set?: boolean };

/**
 * Finds the cell without writing to it; the caller does that with `set`. Hence some refusals come
 * here and others, such as error 91 for an empty object variable, when the value arrives. `create`
 * matters for plain names alone and isn't passed on for members and calls.
 */
export function lvalue(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
  options: TargetOptions = {},
): VbaBinding {
  switch (node.type) {
    case "name":
      return nameTarget(session, node, frame, options);
    case "member":
      return memberTarget(session, node, frame, options.set ?? false);
    case "call":
      return callTarget(session, node, frame, options.set ?? false);
    default:
      throw notAssignable();
  }
}

/** To be thrown. */
function notAssignable(): Error {
  return vbaFailure("This VBA expression cannot be assigned.");
}

/**
 * Chooses between Property Set and Property Let.
 */
const modeOf = (set: boolean): MemberMode => (set ? "set" : "let");

// --- Names ----------------------------------------------------------------------

/** What they stand for takes the value. Other Office names, such as Rows, may be new variables. */
const selections = new Set(["activecell", "selection"]);

function nameTarget(
  session: SessionState,
  node: NameNode,
  frame: VbaFrame,
  { create = false, set = false }: TargetOptions,
): VbaBinding {
  const { name } = node;
  if (name === "me") return meTarget(session, frame, set);
  // The order of the steps is the order of precedence. A declared variable hides everything below;
  // then come a property of this module, a member of the Office object behind it, Err, and the
  // selected cell or text. What is left is taken as a variable.
  const declared = variableOf(session, frame, node);
  if (!declared) {
    // Reached when no variable has that name, so a declared `date` can still be assigned.
    if (name === "date" || name === "time")
      throw vbaFailure("Changing the system clock is not implemented.");
    const property = ownProperty(session, name, frame, set);
    if (property) return property;
    const host = session.hostModules.get(frame.module);
    // In a module that belongs to an Office object, a bare name may be a member of that object.
    // The last argument marks it as early bound, as the type of the owner is known.
    if (host && session.host.moduleRoot(host, name) !== undefined)
      return hostMemberBinding(session, host, name, frame, set, true);
    // `Err = 5` sets the number of the error.
    if (name === "err" && !set) return errTarget(session.err, "number");
    // The host is asked last, after the cheap checks, and a root it doesn't have lets the name
    // become a variable.
    const selected = !set && !create && selections.has(name) && session.host.root(name);
    if (selected) return resultTarget(session, selected);
  }
  const cell = declared ?? variable(session, frame, name, create);
  // Set replaces what the variable holds, so it gets the cell itself. Without Set, `x = 5` also
  // writes to the cell if `x` holds a number, but goes to the object's default member if `x` is
  // declared for objects.
  return set || isData(cell) || !isForObjects(session, cell)
    ? cell
    : contentTarget(session, cell, frame);
}

/** A quick look: whatever holds a text or a number isn't declared for objects. */
function isData(cell: VbaBinding): boolean {
  // Numbers may be wrapped in an object with the tag "number", so `typeof` alone doesn't tell them
  // from Office objects. An empty cell isn't data, and the declared kind then decides.
  const content = cell.peek();
  return typeof content === "object" ? content.tag === "number" : content !== undefined;
}

function isForObjects(session: SessionState, { isArray, kind }: VbaBinding): boolean {
  // An array of objects and a Collection variable are left to their own cell instead of a default
  // member.
  return !isArray && kind !== "collection" && isObjectKind(session, kind);
}

function meTarget(session: SessionState, frame: VbaFrame, set: boolean): VbaBinding {
  const { instance } = frame.module;
  // `Me = 5` goes to the default member of the instance. Set can't replace the instance, and a
  // module without one has no Me.
  if (!instance || set) throw vbaCompileError("Invalid use of Me");
  return defaultBinding(session, instance, [], frame, false);
}

/** A property of the module itself, assigned by its bare name. */
function ownProperty(
  session: SessionState,
  name: string,
  frame: VbaFrame,
  set: boolean,
): VbaBinding | undefined {
  const writer = procedureNamed(session, frame.module, name, modeOf(set));
  // In a function or property of the same name, the bare name is its result. Without this test,
  // `total = 5` inside Property Get total would run Property Let total.
  if (!writer || name === functionName(frame)) return undefined;
  return throughCell(
    () => {
      // Looked up when the value is read, so a property without a Get can be assigned and gives
      // error 438 on reading alone.
      const reader = procedureNamed(session, frame.module, name, "get");
      if (!reader) throw new VbaError(438);
      return invoke(session, reader, [], frame);
    },
    (value) => assignProperty(session, writer, [], value, frame),
  );
}

/**
 * Kinds whose content is written through `text`; for the others the member is `value`, if they
 * have one.
 */
const ownText = new Set([
  "wordRange",
  "wordSelection",
  "documentRange",
  "paragraphRange",
  "wordCommentRange",
]);

/** Without Set, an object variable passes the value on to the object it holds. */
function contentTarget(session: SessionState, cell: VbaBinding, frame: VbaFrame): VbaBinding {
  const content = cell.get();
  if (isVbaDictionary(content)) throw new VbaError(450);
  // An instance has a default member of its own, found by `defaultBinding` rather than through the
  // host.
  if (isVbaInstance(content)) return defaultBinding(session, content, [], frame, false);
  return throughCell(
    () => session.host.scalar(content),
    (value) => {
      // Tested on writing, not when the cell is found, so the variable may still be empty while
      // the target is being worked out.
      if (content === undefined) throw new VbaError(91);
      const member = isOfficeObject(content) ? defaultOfVariable(content.kind) : undefined;
      if (!member)
        throw vbaFailure(
          "This Office object default-member assignment is not implemented yet. Use Set or an explicit property.",
        );
      // With `r` holding a range, `r = 5` writes 5 to the value of that range, and `r` goes on
      // holding it.
      session.host.write(content, member, value);
    },
  );
}

function defaultOfVariable(kind: string): "text" | "value" | undefined {
  if (["excelName", "range", "dimension", "sheetDimensions"].includes(kind)) return "value";
  // A selection held in a variable gets no default member here, although `resultTarget` writes to
  // its text when a call or the bare name gives it.
  return ownText.has(kind) && kind !== "wordSelection" ? "text" : undefined;
}

// --- Members --------------------------------------------------------------------

function memberTarget(
  session: SessionState,
  node: MemberNode,
  frame: VbaFrame,
  set: boolean,
): VbaBinding {
  const { name } = node;
  const target = evaluate(session, node.target, frame);
  // The three ways of having no object differ: a value never set is reported as a required object
  // with the member's name, Nothing is error 91, and a module or library reference is no failure
  // at all.
  if (target === undefined) throw objectRequired(name);
  if (isReference(target)) return referenceTarget(session, target, name, frame);
  if (isVbaNothing(target)) throw new VbaError(91);
  // The field's own cell, for Set and plain assignments alike.
  if (isVbaRecord(target)) return target.binding(name);
  if (isVbaDictionary(target)) return dictionaryBinding(session, target, name, [], frame, set);
  if (isVbaInstance(target)) return instanceTargetCell(session, target, node, frame, set);
  const early = earlyHost(session, node.target, frame);
  return hostMemberBinding(session, target, name, frame, set, early);
}

function referenceTarget(
  session: SessionState,
  target: Extract<Evaluated, { tag: "reference" }>,
  name: string,
  frame: VbaFrame,
): VbaBinding {
  // Enumerations and libraries offer constants alone, so each write is refused. In a module,
  // constants are looked for before variables, and the text of the refusal is passed along for a
  // variable that is hidden.
  switch (target.kind) {
    case "enumType":
    case "officeLibrary":
    case "vbaLibrary":
    case "vbaModule":
      throw vbaCompileError("A VBA enumeration constant cannot be changed.");
    case "module": {
      const refusal = "Module variable is not accessible.";
      const cell =
        enumBinding(session, frame.module, name, target.module) ??
        moduleVariable(session, target.module, name, frame, refusal);
      if (cell) return cell;
      throw new VbaError(438, refusal);
    }
    case "err":
      // A name that isn't a field of Err leaves the switch and ends at the general failure below.
      if (isErrField(name)) return errTarget(session.err, name);
  }
  throw vbaFailure("Unsupported VBA member ", name);
}

function errTarget(err: ErrState, name: keyof ErrState): VbaBinding {
  return throughCell(
    () => err[name],
    (value) => {
      const isNumber = name === "number" || name === "helpcontext";
      // Changes the object in place, so everything that holds this state sees the new field.
      // `Err.Number = "5"` stores a number, and a description is stored as text.
      Object.assign(err, { [name]: isNumber ? numericNumber(value) : text(value) });
    },
  );
}

/** The member is looked up anew whenever it is read or written. */
function instanceTargetCell(
  session: SessionState,
  instance: VbaInstance,
  { target, name }: MemberNode,
  frame: VbaFrame,
  set: boolean,
): VbaBinding {
  // Worked out once, whereas the member is not: reading asks for a Get, and writing for a Let or
  // Set.
  const early = earlyBound(session, target, frame, instance);
  const member = (mode: MemberMode) => classMember(session, instance, name, frame, mode, early);
  return throughCell(
    () => {
      const reader = member("get");
      // With a tag it is a property procedure to be run; otherwise it is the cell of a field.
      return "tag" in reader ? invoke(session, reader, [], frame) : reader.get();
    },
    (value) => {
      const writer = member(modeOf(set));
      if ("tag" in writer) assignProperty(session, writer, [], value, frame);
      else writer.set(value);
    },
  );
}

// --- Calls ----------------------------------------------------------------------

function callTarget(
  session: SessionState,
  node: CallNode,
  frame: VbaFrame,
  set: boolean,
): VbaBinding {
  const { target, args } = node;
  // Evaluated as a callee, so that a procedure name stays a reference until its arguments are
  // passed.
  if (target.type !== "member")
    return calledTarget(session, node, evaluate(session, target, frame, "callee"), frame, set);
  const owner = evaluate(session, target.target, frame);
  // `d.Item("k") = 1` names the key in the parentheses, so the arguments go to the dictionary
  // along with the member's name.
  if (isVbaDictionary(owner))
    return dictionaryBinding(session, owner, target.name, args, frame, set);
  // Tried before the member is read, because reading first would run Property Get where Property
  // Let should take the value.
  const property = indexedProperty(session, owner, node, target, frame, set);
  if (property) return property;
  tick(session);
  // Uses the owner found above. Evaluating the whole target instead would run a call in front of
  // the dot twice.
  const callee = memberOf(session, owner, target, frame, "callee");
  return calledTarget(session, node, callee, frame, set);
}

function calledTarget(
  session: SessionState,
  node: CallNode,
  callee: Evaluated,
  frame: VbaFrame,
  set: boolean,
): VbaBinding {
  const { target, args } = node;
  // `Mid(s, 2, 1) = "x"` writes into `s`. This must come before the last line, which would call
  // Mid as a function and find nothing to assign to.
  if (isReference(callee) && callee.kind === "builtin" && callee.name === "mid")
    return midStatementBinding(session, node, frame, set);
  if (isVbaDictionary(callee)) return dictionaryBinding(session, callee, "item", args, frame, set);
  // An element of the array, such as `a(3) = 5`. With empty parentheses it goes on to `invoke`
  // below.
  if (isVbaArray(callee) && args.length > 0)
    return new Element(callee, arrayIndices(session, args, frame));
  if (isVbaInstance(callee)) {
    refuseVariantInstance(session, target, frame, callee);
    return defaultBinding(session, callee, args, frame, set);
  }
  // An object variable that holds nothing yet gives error 91 here, before `invoke` gets a value
  // that can't be called.
  if (callee === undefined && isObjectName(session, target, frame)) throw new VbaError(91);
  // `Range("A1") = 5` ends here: the call gives a range, which then takes the value.
  return resultTarget(session, invoke(session, callee, args, frame));
}

function isObjectName(session: SessionState, target: Expression, frame: VbaFrame): boolean {
  const cell = target.type === "name" ? variableOf(session, frame, target) : undefined;
  const kind = cell?.kind;
  // An empty Variant isn't a missing object, so it must be ruled out before the kinds are
  // compared.
  if (isVariantKind(kind)) return false;
  return kind === "object" || isDictionaryKind(kind) || classNamed(session, kind!) !== undefined;
}

/** What a call gave is written through its value, such as a cell of a worksheet. */
function resultTarget(session: SessionState, result: VbaValue): VbaBinding {
  // Other results, such as a number or a text, have no place to write to.
  if (!isOfficeObject(result)) throw notAssignable();
  // A kind that isn't listed is written through `value`, unlike in `contentTarget`, where it is
  // refused.
  const member = ownText.has(result.kind) ? "text" : "value";
  return throughCell(
    () => session.host.scalar(result),
    (value) => session.host.write(result, member, value),
  );
}

/** `object.member(args)`, where a property with arguments takes the value. */
function indexedProperty(
  session: SessionState,
  owner: Evaluated,
  { args }: CallNode,
  { target, name }: MemberNode,
  frame: VbaFrame,
  set: boolean,
): VbaBinding | undefined {
  // Gives nothing for owners that are neither instances nor Office objects; `callTarget` then
  // reads the member and indexes what it finds.
  const find = (mode: MemberMode) => {
    if (isVbaInstance(owner))
      return hasProperty(session, owner, name, mode)
        ? classMember(session, owner, name, frame, mode, earlyBound(session, target, frame, owner))
        : undefined;
    if (!isOfficeObject(owner)) return undefined;
    return hostMember(session, owner, name, frame, mode, earlyHost(session, target, frame));
  };
  const writer = find(modeOf(set));
  // Without a tag it is a field. If that holds an array, the parentheses choose an element rather
  // than pass arguments, so this is left to `callTarget`.
  if (!writer || !("tag" in writer)) return undefined;
  // Put off until the value is read, so a property that can just be written is still a valid
  // target.
  const reader = () => {
    const found = find("get");
    if (found && "tag" in found) return found;
    throw new VbaError(438);
  };
  return throughCell(
    () => invoke(session, reader(), args, frame),
    (value) => assignProperty(session, writer, args, value, frame),
  );
}

/** Through an interface, only looking the member up tells. */
function hasProperty(
  session: SessionState,
  { module, interfaceType }: VbaInstance,
  name: string,
  mode: MemberMode,
): boolean {
  if (interfaceType !== undefined) return true;
  // Get, Let and Set of one property share a name, so finding the name isn't enough and the kind
  // must match. A name the module doesn't have gives an empty list and thus false.
  const procedures = session.names.modules.get(module.definition)!.procedures.get(name) ?? [];
  return procedures.some(({ propertyKind }) => propertyKind === mode);
}
