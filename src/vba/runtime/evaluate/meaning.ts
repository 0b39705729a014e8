// What a name means that has no cell: a constant, a procedure, a module, an Office
// object, an intrinsic function. Most of it is settled by the project's declarations, so
// each module looks a name up once and remembers what it found.

import {
  constants,
  officeEnumLibrary,
  officeEnumType,
} from "../../language/declarations/constants";
import { projectRecordType } from "../../language/declarations/record-types";
import type { VbaCompiledProcedure } from "../compiled-project";
import { builtins } from "../library/call-builtin";
import { vbaFunctionModule } from "../library/function-modules";
import type { Evaluated, ProcedureReference } from "../references";
import type { SessionState, VbaModule } from "../session-state";
import { numericLiteral } from "../values/conversions";
import { vbaCompileError, vbaFailure } from "../values/failures";
import type { VbaValue } from "../values/vba-value";
import { enumType } from "./find-cell";
import { isReadable } from "./project-names";

export type Meaning =
  | { readonly kind: "fixed"; readonly value: Evaluated }
  | { readonly kind: "own"; readonly procedure: VbaCompiledProcedure } // of the module itself
  | { readonly kind: "hostModule"; readonly module: VbaModule }
  | { readonly kind: "hostMember" } // of the object that the module belongs to
  | { readonly kind: "officeRoot" }
  | { readonly kind: "intrinsic" }
  | { readonly kind: "undeclared" };

/** Rnd would be a new variable, and every draw a zero. */
const refused = new Set("inputbox environ curdir dir getobject rnd".split(" "));

export function meaningOf(session: SessionState, module: VbaModule, name: string): Meaning {
  const { meanings } = session.names.modules.get(module.definition)!;
  let meaning = meanings.get(name);
  if (!meaning) meanings.set(name, (meaning = findMeaning(session, module, name)));
  return meaning;
}

function findMeaning(session: SessionState, module: VbaModule, name: string): Meaning {
  const declared = declaredMeaning(session, module, name);
  if (declared) return declared;
  const other = session.modules.get(name);
  if (other && session.hostModules.has(other)) return { kind: "hostModule", module: other };
  const host = session.hostModules.get(module);
  if (host && session.host.moduleRoot(host, name) !== undefined) return { kind: "hostMember" };
  if (session.host.root(name)) return { kind: "officeRoot" };
  return libraryMeaning(session, module, name);
}

/** What the project itself declares, and the constants, which hide its procedures. */
function declaredMeaning(
  session: SessionState,
  module: VbaModule,
  name: string,
): Meaning | undefined {
  const enumeration = enumType(session, module, name);
  if (enumeration) return fixed({ tag: "reference", kind: "enumType", enumeration });
  if (constants.has(name)) return fixed(constantValue(name));
  const own = ownProcedure(session, module, name);
  if (own) return { kind: "own", procedure: own };
  const others = session.names.publicProcedures.get(name) ?? [];
  if (others.length > 1) throw vbaFailure("Ambiguous VBA procedure ", name);
  const [found] = others;
  if (!found) return undefined;
  const owner = session.modules.get(found.module.name.toLowerCase())!;
  return fixed(procedureReference(owner, found.procedure));
}

function libraryMeaning(session: SessionState, module: VbaModule, name: string): Meaning {
  const other = session.modules.get(name);
  if (other?.definition.type === "class")
    throw vbaFailure("Predeclared class instances are not implemented; use New ", name, ".");
  if (other) return fixed({ tag: "reference", kind: "module", module: other });
  const isType = projectRecordType(session.project.modules, module.definition, name);
  const enumeration = isType ? undefined : officeEnumType(name);
  if (enumeration) return fixed({ tag: "reference", kind: "enumType", enumeration });
  if (name === "vba") return fixed({ tag: "reference", kind: "vbaLibrary" });
  if (officeEnumLibrary(name) && name !== "vba")
    return fixed({ tag: "reference", kind: "officeLibrary", library: name });
  const functions = vbaFunctionModule(name);
  if (functions) return fixed({ tag: "reference", kind: "vbaModule", module: functions });
  if (builtins.has(name)) return { kind: "intrinsic" };
  if (name === "debug" || name === "err") return fixed({ tag: "reference", kind: name });
  if (refused.has(name)) throw vbaFailure("VBA ", name, " is not implemented.");
  if (isType) throw vbaCompileError("A user-defined Type name cannot be used as a value.");
  return { kind: "undeclared" };
}

function fixed(value: Evaluated): Meaning {
  return { kind: "fixed", value };
}

/** An intrinsic constant. The few that are kept as plain numbers read like literals. */
export function constantValue(name: string): VbaValue {
  const value = constants.get(name);
  return typeof value === "number" ? numericLiteral(String(value)) : value;
}

/** A Sub, a Function or a Property Get of the module. */
function ownProcedure(session: SessionState, module: VbaModule, name: string) {
  return session.names.modules.get(module.definition)!.procedures.get(name)?.find(isReadable);
}

export function procedureReference(
  module: VbaModule,
  procedure: VbaCompiledProcedure,
): ProcedureReference {
  return { tag: "reference", kind: "procedure", module, procedure };
}

/** A procedure of the module; the property procedure of that kind when one is given. */
export function procedureNamed(
  session: SessionState,
  module: VbaModule,
  name: string,
  propertyKind?: "get" | "let" | "set",
): ProcedureReference | undefined {
  const procedure = propertyKind
    ? session.names.modules
        .get(module.definition)!
        .procedures.get(name)
        ?.find((one) => one.propertyKind === propertyKind)
    : ownProcedure(session, module, name);
  return procedure && procedureReference(module, procedure);
}
