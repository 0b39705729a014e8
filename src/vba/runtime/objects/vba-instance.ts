// Objects of the project's classes. Through a variable of an interface's type, an
// instance is seen as a view, which shows the members of the interface alone.

import { type VbaBinding, VbaScope } from "../binding";
import { runFrame } from "../control/run-frame";
import { invoke } from "../evaluate/invoke";
import { classNamed, isDictionaryKind } from "../evaluate/kinds";
import { procedureNamed, procedureReference } from "../evaluate/meaning";
import { declareModule } from "../evaluate/variables";
import { declarationFrame } from "../frame";
import type { ProcedureReference } from "../references";
import { type SessionState, tick, type VbaFrame, type VbaModule } from "../session-state";
import { VbaError, vbaFailure, vbaLimitError } from "../values/failures";
import type { VbaValue } from "../values/vba-value";
import { VbaCollection } from "./vba-collection";
import { VbaDictionary } from "./vba-dictionary";

/**
 * A view shares the `module` and `views` of its target, so it has no state of its own. `target`
 * and `interfaceType` are set together or not at all. Because one object can be held both as
 * itself and as a view, its identity is known only after `instanceTarget`.
 */
export type VbaInstance = {
  readonly tag: "instance";
  readonly module: VbaModule;
  /** One for each interface through which it was seen. */
  readonly views: Map<string, VbaInstance>;
  /** Views only: what they show, and as which interface. */
  readonly target?: VbaInstance;
  readonly interfaceType?: string;
};

export type MemberMode = "get" | "let" | "set";

/** A field's cell or a procedure. */
export type ClassMember = VbaBinding | ProcedureReference;

const mostInstances = 256; // in one run, with Collections and Dictionaries

/** The instance behind a view; any other value as it is. */
export function instanceTarget<Value>(value: Value): Value {
  // One step is enough: `instanceView` unwraps before it makes a view, so a target is not itself a
  // view. The optional chaining lets Null, Empty and plain values pass through.
  const view = value as { tag?: string; target?: Value } | undefined | null;
  return view?.tag === "instance" && view.target ? view.target : value;
}

// --- Making them ----------------------------------------------------------------

/** A Dictionary, a Collection, or an instance of a class of the project. */
export function newInstance(session: SessionState, type: string, frame: VbaFrame): VbaValue {
  // The project is asked first, so a class of its own that bears a dictionary's name is made
  // instead of the built-in one.
  const module = classNamed(session, type);
  if (isDictionaryKind(type) && !module) {
    countInstance(session);
    return new VbaDictionary(() => tick(session));
  }
  if (type === "collection") {
    countInstance(session);
    return new VbaCollection();
  }
  if (!module)
    throw vbaFailure(
      "New supports declared custom class modules; this class is not implemented: ",
      type,
    );
  // Counted before construction. A class whose Class_Initialize makes another of its own kind
  // therefore meets the limit instead of recursing without end.
  countInstance(session);
  return construct(session, module, frame);
}

function countInstance(session: SessionState): void {
  // The count is raised before it is compared, so the 256th object is still made and the 257th
  // fails. `begin` in open-session.ts sets the count back to 0 for each run.
  if (++session.instances > mostInstances) throw vbaLimitError("VBA class instance limit reached.");
}

/**
 * The order matters: the fields are declared, then the module's own program runs on them, and
 * Class_Initialize comes last, so it finds every field in place. `caller` serves only as the
 * calling frame of the initializer.
 */
function construct(
  session: SessionState,
  { definition }: VbaModule,
  caller: VbaFrame,
): VbaInstance {
  const instance = emptyInstance(definition);
  const { module } = instance;
  // Tracked before any code of the class runs. Projects in which no module has a Class_Terminate
  // skip this, as `newState` decides.
  if (session.lifecycleEnabled) session.lifecycle.track(instance);
  // The instance is marked for as long as its own code sets it up. The `finally` below takes the
  // mark away even when the initializer fails.
  session.constructing.add(instance);
  try {
    const frame = declarationFrame(module);
    declareModule(session, module, frame);
    runFrame(session, definition.program, frame);
    const initializer = procedureNamed(session, module, "class_initialize");
    if (initializer) {
      // Raised before the call, so an initializer that fails is counted as well.
      session.classInitializers++;
      invoke(session, initializer, [], caller);
    }
  } finally {
    session.constructing.delete(instance);
  }
  return instance;
}

/** The instance and its module know each other. */
function emptyInstance(definition: VbaModule["definition"]): VbaInstance {
  // Module and instance refer to each other, so one must be completed after the other exists; the
  // cast drops `readonly` for that one assignment. The definition is shared by all instances of
  // the class, while scope and statics are new for each.
  const module = {
    definition,
    scope: new VbaScope(definition.layout),
    statics: new Map(),
  } as { -readonly [Field in keyof VbaModule]: VbaModule[Field] };
  const instance: VbaInstance = { tag: "instance", module, views: new Map() };
  module.instance = instance;
  return instance;
}

// --- Interfaces -----------------------------------------------------------------

const classOf = ({ module }: VbaInstance) => module.definition.name.toLowerCase();

/** Whether the instance is of that class or implements it. */
export function isInstanceOf(instance: VbaInstance, className: string): boolean {
  // `className` has to be in lower case, since `classOf` lowers the class's own name before
  // comparing.
  return classOf(instance) === className || instance.module.definition.interfaceMaps.has(className);
}

/** The instance as a variable of that class holds it, or error 13. */
export function instanceView(value: VbaInstance, className: string): VbaInstance {
  // Unwrapping first allows a change from one interface to another, or back to the class. A view
  // of a Circle as `ishape`, asked for as `circle`, gives the Circle itself.
  const instance = instanceTarget(value);
  if (classOf(instance) === className) return instance;
  if (!isInstanceOf(instance, className)) throw new VbaError(13);
  // Views are kept by interface name, so asking twice for the same interface gives the same
  // object.
  let view = instance.views.get(className);
  if (!view) {
    const { module, views } = instance;
    view = { tag: "instance", module, views, target: instance, interfaceType: className };
    views.set(className, view);
  }
  return view;
}

// --- Members --------------------------------------------------------------------

export function classMember(
  session: SessionState,
  instance: VbaInstance,
  name: string,
  frame: VbaFrame,
  mode: MemberMode,
  early: boolean,
): ClassMember {
  const { module, interfaceType } = instance;
  // A view never reaches the fields or the visibility checks below: the interface's map alone
  // decides what it shows.
  if (interfaceType !== undefined) return interfaceMember(instance, interfaceType, name, mode);
  // Definitions are compared, not modules. Each instance has its own module, yet code of a class
  // may use the private members of another instance of the same class.
  const isInside = frame.module.definition === module.definition;
  const declared = session.names.modules.get(module.definition)!.variables.get(name);
  const field = declared && module.scope.get(name);
  // Fields come before procedures, and `mode` plays no part for them: the cell that is returned
  // serves for reading and writing alike.
  if (field) {
    if (isInside || declared.visibility === "public") return field;
    throw new VbaError(438, `Private class field ${name} is not accessible.`);
  }
  const found = procedureNamed(session, module, name, mode === "get" ? undefined : mode);
  const visibility = found?.procedure.visibility;
  // From outside, a Friend member is found only by an early-bound access. `defaultMember` passes
  // false for `early`, so a Friend default is refused there unless the code is inside the class.
  const isVisible = isInside || visibility === "public" || (visibility === "friend" && early);
  if (found && isVisible) return found;
  throw new VbaError(438, `Class member ${name} is not accessible.`);
}

function interfaceMember(
  { module }: VbaInstance,
  interfaceType: string,
  name: string,
  mode: MemberMode,
): ProcedureReference {
  const map = module.definition.interfaceMaps.get(interfaceType)!;
  // The keys join name and mode. Reading `area` looks for `area:get` and then for `area:method`,
  // because a function is called the same way as a property is read. Writing with Let looks for
  // `area:let` alone.
  const member =
    map.get(`${name}:${mode}`) ?? (mode === "get" ? map.get(`${name}:method`) : undefined);
  if (!member)
    throw new VbaError(438, "This member is not accessible through the declared interface.");
  // The implementation is what runs, while the contract travels along so that callers can go by
  // the interface's declaration.
  return { ...procedureReference(module, member.implementation), contract: member.contract };
}

/** The name of the class's default member, or of the interface's for a view. */
function defaultName(session: SessionState, { module, interfaceType }: VbaInstance): string | null {
  const definition =
    interfaceType === undefined
      ? module.definition
      : session.modules.get(interfaceType)!.definition;
  return definition.defaultMember;
}

export function defaultMember(
  session: SessionState,
  instance: VbaInstance,
  frame: VbaFrame,
  mode: MemberMode,
): ProcedureReference {
  const name = defaultName(session, instance);
  if (name === null) throw new VbaError(438, "Object has no public default member.");
  const member = classMember(session, instance, name, frame, mode, false);
  // The `tag` tells a procedure from a field's cell. Through a view the contract's visibility
  // counts, since the procedure that implements an interface member may well be Private.
  if ("tag" in member && (member.contract ?? member.procedure).visibility === "public")
    return member;
  throw new VbaError(438, "Default member is not public.");
}

/** Whether the default member can be read without any arguments. */
export function hasPlainDefault(
  session: SessionState,
  instance: VbaInstance,
  frame: VbaFrame,
): boolean {
  const name = defaultName(session, instance);
  if (name === null) return false;
  // A default member that exists but cannot be read from this frame throws error 438 here; false
  // is for a class without one, or one that needs arguments.
  const member = classMember(session, instance, name, frame, "get", false);
  // A field needs no arguments, and neither does a procedure without parameters, as `every` holds
  // for an empty list. `Item(Optional index)` gives true and `Item(index)` gives false.
  return (
    !("tag" in member) ||
    (member.contract ?? member.procedure).params.every(
      ({ optional, paramArray }) => optional || paramArray,
    )
  );
}
