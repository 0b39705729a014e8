// What the declarations tell about an expression before it is evaluated.

import { isRecordKind } from "../../language/record-definition";
import type { VbaRecordField } from "../../language/record-definition";
import type { Expression, MemberNode } from "../../language/syntax-tree";
import { variableOf } from "../evaluate/find-cell";
import { procedureNamed } from "../evaluate/meaning";
import { isReference } from "../references";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import { isVbaRecord } from "../values/vba-value";
import type { VbaInstance } from "./vba-instance";

/** Whether the expression is declared as the very class of this instance, or its interface. */
export function earlyBound(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
  { module, interfaceType }: VbaInstance,
): boolean {
  // Declared kinds are compared in lower case, so the class name has to be lowered first. An
  // interface type takes the place of the class.
  const kind = interfaceType ?? module.definition.name.toLowerCase();
  if (node.type === "new") return true;
  if (node.type === "name")
    return node.name === "me" || variableOf(session, frame, node)?.kind === kind;
  // Of calls, only those on a plain name are looked up. One on a member counts as not early bound.
  if (node.type !== "call" || node.target.type !== "name") return false;
  const variable = variableOf(session, frame, node.target);
  // A variable hides procedures of the same name. Brackets behind it only tell its class if it is
  // an array, whose elements have the declared kind.
  if (variable) return variable.isArray === true && variable.kind === kind;
  // A procedure visible from the frame's own module decides alone, even when it returns another
  // kind.
  const own = procedureNamed(session, frame.module, node.target.name);
  if (own) return own.procedure.returnKind === kind;
  const found = session.names.publicProcedures.get(node.target.name) ?? [];
  // A name that several modules make public is ambiguous and tells nothing.
  return found.length === 1 && found[0]!.procedure.returnKind === kind;
}

/** Whether the expression names the host object of a document module by its code name or Me. */
export function earlyHost(session: SessionState, node: Expression, frame: VbaFrame): boolean {
  if (node.type !== "name") return false;
  if (node.name === "me") return session.hostModules.has(frame.module);
  const module = session.modules.get(node.name);
  if (!module || !session.hostModules.has(module)) return false;
  // A local or module-level name hides the document module of the same name.
  return !frame.locals.get(node.name) && !frame.module.scope.get(node.name);
}

/** The field of a user-defined Type that the expression names, if it does. */
export function recordFieldDeclaration(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
): VbaRecordField | undefined {
  if (session.project.recordTypes.size === 0) return undefined;
  // An element of an array field, as in `r.items(2)`, is a call whose target is the member.
  const member = node.type === "call" ? node.target : node;
  return member.type === "member" ? fieldOf(session, member, frame) : undefined;
}

/**
 * Works with `staticKind` from the outside in. For `a.b.c` it asks for the kind of `a.b`, which
 * leads back here for the field `b` in the kind of `a`. A step that isn't a record ends the search
 * with undefined.
 */
function fieldOf(session: SessionState, { target, name }: MemberNode, frame: VbaFrame) {
  const kind = staticKind(session, target, frame);
  if (!isRecordKind(kind)) return undefined;
  return session.project.recordTypes.get(kind)?.fields.find((field) => field.name === name);
}

/**
 * The declared kind of an expression, found without evaluating it. Undefined means that the
 * declarations don't tell.
 */
function staticKind(session: SessionState, node: Expression, frame: VbaFrame): string | undefined {
  switch (node.type) {
    case "name": {
      const variable = variableOf(session, frame, node);
      if (variable) return variable.kind;
      return procedureNamed(session, frame.module, node.name)?.procedure.returnKind ?? undefined;
    }
    case "with": {
      // The one case that looks at a value: the innermost With block already holds its object or
      // record, and a record carries its own definition.
      const value = frame.with.at(-1)?.value;
      return value !== undefined && !isReference(value) && isVbaRecord(value)
        ? value.definition.key
        : undefined;
    }
    case "call":
      // An array element has the kind of its array and a call the kind that its function returns,
      // so the target answers for both.
      return staticKind(session, node.target, frame);
    case "member":
      // A field of a record comes first, and only then a member of a module or class.
      return fieldOf(session, node, frame)?.kind ?? moduleMemberKind(session, node, frame);
    default:
      return undefined;
  }
}

/** What a module, or the class of a variable, declares under that name. */
function moduleMemberKind(
  session: SessionState,
  { target, name }: MemberNode,
  frame: VbaFrame,
): string | undefined {
  if (target.type !== "name") return undefined;
  const kind = variableOf(session, frame, target)?.kind;
  // A module of that name comes before the class of a variable.
  const module: VbaModule | undefined =
    session.modules.get(target.name) ?? (kind ? session.modules.get(kind) : undefined);
  if (!module) return undefined;
  const declared = session.names.modules.get(module.definition)!.variables.get(name);
  // A variable of the module is preferred to a procedure, whose return kind is used only when no
  // variable has the name.
  return declared
    ? declared.kind
    : (procedureNamed(session, module, name)?.procedure.returnKind ?? undefined);
}
