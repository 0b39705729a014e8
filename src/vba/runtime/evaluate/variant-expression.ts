// Whether an expression is a Variant, as far as its declarations tell. Nothing is
// evaluated for it.

import type { CallNode, Expression, MemberNode } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import { recordFieldDeclaration } from "../objects/binding-time";
import type { SessionState, VbaFrame, VbaModule } from "../session-state";
import { variableOf } from "./find-cell";
import { isVariantKind } from "./kinds";

/** These always give the same kind. Year and its like don't count: their results widen. */
const typedFunctions = new Set(
  (
    "cint clng cbyte csng cdbl ccur cdate clnglng cstr cbool val len lenb instr instrrev " +
    "strcomp rgb sgn lbound ubound vartype typename isobject iserror isnumeric isdate isempty " +
    "isarray ismissing msgbox timer"
  ).split(" "),
);

/**
 * Walks the expression down to its names, calls and members, and asks their declarations. An
 * operator is as Variant as its operands: one Variant side of a binary is enough. Where nothing is
 * known the answer tends to be true, so false means that a declaration or a literal settled it.
 */
export function variantExpression(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
): boolean {
  switch (node.type) {
    case "numeric":
    case "date":
    case "literal":
      return false;
    case "name": {
      const cell = variableOf(session, frame, node);
      // A name without a cell gives false here, unlike an unknown call or member.
      return cell !== undefined && isVariantKind(cell.kind);
    }
    case "unary":
      return variantExpression(session, node.value, frame);
    case "binary":
      return (
        variantExpression(session, node.left, frame) ||
        variantExpression(session, node.right, frame)
      );
    case "call":
    case "member": {
      // Asked for calls and members alike, and before either, because a declared record field
      // settles the kind whichever way the node is written.
      const field = recordFieldDeclaration(session, node, frame);
      if (field) return isVariantKind(field.kind);
      return node.type === "call"
        ? variantCall(session, node, frame)
        : variantMember(session, node);
    }
    default:
      return true;
  }
}

/**
 * Variables are tried first, then the typed functions, then procedures. A target that isn't a
 * plain name can't be looked up and counts as Variant.
 */
function variantCall(session: SessionState, { target }: CallNode, frame: VbaFrame): boolean {
  if (target.type !== "name") return true;
  const cell = variableOf(session, frame, target);
  // With parentheses behind it, an array gives one of its elements, so a(1) of a Long array isn't
  // a Variant. For a variable that is no array the declared kind says nothing about the result,
  // hence true.
  if (cell) return !cell.isArray || isVariantKind(cell.kind);
  if (typedFunctions.has(target.name)) return false;
  return variantProcedure(session, target.name, frame) ?? true;
}

/** Whether the procedure of that name gives a Variant; the frame's own module comes first. */
function variantProcedure(
  session: SessionState,
  name: string,
  frame: VbaFrame,
): boolean | undefined {
  // The own module turns up again among the session's modules, which does no harm, since the first
  // procedure found ends the search.
  for (const module of [frame.module, ...session.modules.values()]) {
    const kind = returnKind(session, module, name);
    // Null must end the search too: it means that the procedure exists without a declared kind.
    // Only undefined moves on to the next module.
    if (kind !== undefined) return isVariantKind(kind ?? undefined);
  }
  return undefined;
}

/** Null when the procedure declares none, and nothing when there is no such procedure. */
function returnKind(session: SessionState, { definition }: VbaModule, name: string) {
  // The definition has to be registered in the session's names, or this throws. A missing
  // procedure merely gives undefined.
  return session.names.modules.get(definition)!.procedures.get(name)?.[0]?.returnKind;
}

function variantMember(session: SessionState, node: MemberNode): boolean {
  const module = node.target.type === "name" ? session.modules.get(node.target.name) : undefined;
  // Only variables of a standard module are looked up here; members of anything else count as
  // Variant.
  if (module?.definition.type !== "standard") return true;
  const cell: VbaBinding | undefined = module.scope.get(node.name);
  return !cell || isVariantKind(cell.kind);
}

/** Whether Len and LenB measure the text of the argument, and not the size of its type. */
export function lengthVariantExpression(
  session: SessionState,
  node: Expression,
  frame: VbaFrame,
): boolean {
  // A call is judged by its target, so Now and Now() take the same way.
  const target = node.type === "call" ? node.target : node;
  if (target.type === "name" && !variableOf(session, frame, target)) {
    // Asked before the built-in names below, so that a procedure of the user called date answers
    // with its own return kind.
    const given = variantProcedure(session, target.name, frame);
    if (given !== undefined) return given;
    if (["date", "time", "now"].includes(target.name)) return true;
  }
  const member = target.type === "member" ? memberVariant(session, target, frame) : undefined;
  return member ?? variantExpression(session, node, frame);
}

/**
 * Undefined means that nothing was found out, and leaves the decision to variantExpression. It
 * must not be mixed up with false, which is an answer.
 */
function memberVariant(
  session: SessionState,
  { target, name }: MemberNode,
  frame: VbaFrame,
): boolean | undefined {
  if (target.type !== "name") return undefined;
  const variable = variableOf(session, frame, target);
  if (target.name === "vba" && !variable && typedFunctions.has(name)) return false;
  // Me is the frame's own module. Other names are tried as a module first, and then as a variable
  // whose declared kind names one, as with an object of a class module.
  const module =
    target.name === "me"
      ? frame.module
      : (session.modules.get(target.name) ?? session.modules.get(variable?.kind ?? ""));
  if (!module) return undefined;
  const declared = session.names.modules.get(module.definition)!.variables.get(name);
  if (declared) return isVariantKind(declared.kind);
  const kind = returnKind(session, module, name);
  return kind === undefined ? undefined : isVariantKind(kind ?? undefined);
}
