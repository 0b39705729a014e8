// Which cell a name means. The nearest declaration wins: the procedure's, the module's,
// a public variable of another module, and then the member of an Enum.

import type { VbaBinding } from "../binding";
import {
  officeConstantName,
  officeEnumLibrary,
  officeEnumType,
} from "../../language/declarations/constants";
import type { Argument, NameNode, VbaEnumDeclaration } from "../../language/syntax-tree";
import { vbaFunctionModule } from "../library/function-modules";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import { vbaCompileError, vbaFailure } from "../values/failures";
import type { VbaNumericValue } from "../values/numbers";
import type { VbaValue } from "../values/vba-value";
import type { DeclaredMember } from "./project-names";
import { declareVariable, persistentBinding } from "./variables";

/** A local, module-level or public variable; not the member of an Enum. */
export function variableNamed(
  session: SessionState,
  frame: VbaFrame,
  name: string,
): VbaBinding | undefined {
  return (
    frame.locals.get(name) ??
    frame.module.scope.get(name) ??
    publicVariable(session, frame.module, name)
  );
}

/** The same for a name in the code of the frame, whose place is known. */
export function variableOf(
  session: SessionState,
  frame: VbaFrame,
  { name, place }: NameNode,
): VbaBinding | undefined {
  const local = place === undefined ? frame.locals.get(name) : frame.locals.cells[place];
  return local ?? frame.module.scope.get(name) ?? publicVariable(session, frame.module, name);
}

/** Whether the expression is a parameter that was left out. Handed on, it stays left out. */
export function isMissing(
  session: SessionState,
  node: Argument | undefined,
  frame: VbaFrame,
): boolean {
  return node?.type === "name" && (variableOf(session, frame, node)?.missing ?? false);
}

/** A Public variable of another standard module. */
function publicVariable(
  session: SessionState,
  module: VbaModule,
  name: string,
): VbaBinding | undefined {
  const declared = session.names.publicVariables.get(name);
  if (!declared) return undefined;
  const others = declared.filter((other) => other !== module.definition);
  if (others.length > 1) throw vbaFailure("Ambiguous VBA variable ", name);
  return others[0] && session.modules.get(others[0].name.toLowerCase())!.scope.get(name);
}

export function enumType(
  session: SessionState,
  module: VbaModule,
  name: string,
): VbaEnumDeclaration | undefined {
  const declared = session.names.enums.get(name);
  if (!declared) return undefined;
  const own = declared.find((one) => one.module === module.definition);
  if (own) return own.enumeration;
  const visible = declared.filter(({ enumeration }) => enumeration.visibility === "public");
  if (visible.length > 1) throw vbaFailure("Ambiguous VBA enumeration ", name);
  return visible[0]?.enumeration;
}

/** The value of an Enum's member, as seen from the module; `owner` when it is qualified. */
export function enumMember(
  session: SessionState,
  module: VbaModule,
  name: string,
  owner?: VbaModule,
): VbaNumericValue | undefined {
  const declared = session.names.members.get(name);
  if (!declared) return undefined;
  const isOwn = (member: DeclaredMember) => member.module === module.definition;
  const visible = declared.filter(
    (member) => (member.visible || isOwn(member)) && (!owner || member.module === owner.definition),
  );
  const own = visible.filter(isOwn);
  const found = own.length > 0 ? own : visible;
  if (found.length > 1) throw vbaFailure("Ambiguous VBA enumeration member ", name);
  return found[0]?.value;
}

class EnumMember implements VbaBinding {
  readonly kind = "long";
  readonly storage = true;
  readonly constant = true;

  constructor(private readonly value: VbaNumericValue) {}

  peek(): VbaValue {
    return this.value;
  }

  get(): VbaValue {
    return this.value;
  }

  set(): never {
    throw vbaCompileError("A VBA enumeration constant cannot be changed.");
  }
}

export function enumBinding(
  session: SessionState,
  module: VbaModule,
  name: string,
  owner?: VbaModule,
): VbaBinding | undefined {
  const value = enumMember(session, module, name, owner);
  return value && new EnumMember(value);
}

/**
 * The cell that a write to the name goes to. A new name becomes a variable, unless the
 * module declares all of its own; `create` is for ReDim, which declares too.
 */
export function variable(
  session: SessionState,
  frame: VbaFrame,
  name: string,
  create = false,
): VbaBinding {
  const found = variableNamed(session, frame, name) ?? enumBinding(session, frame.module, name);
  if (found) return found;
  if (isLibraryName(session, name))
    throw vbaCompileError("An Office enumeration constant, type or library cannot be assigned.");
  if (!create && frame.module.definition.explicit) throw undeclared(name);
  return declareImplicitly(session, frame, name);
}

/** To be thrown. */
export function undeclared(name: string): Error {
  return vbaFailure("Variable not defined: ", name);
}

export function declareImplicitly(
  session: SessionState,
  frame: VbaFrame,
  name: string,
): VbaBinding {
  const declare = () => declareVariable(session, frame.locals, { name });
  return frame.procedure?.static ? persistentBinding(frame, name, declare) : declare();
}

function isLibraryName(session: SessionState, name: string): boolean {
  if (officeConstantName(name) || officeEnumType(name)) return true;
  const isModule = officeEnumLibrary(name) || vbaFunctionModule(name) !== undefined;
  return isModule && !session.modules.has(name);
}
