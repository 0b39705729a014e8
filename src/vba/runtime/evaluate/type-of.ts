// TypeOf … Is: whether an object is of a class, an interface or an Office type.

import type { TypeOfNode } from "../../language/syntax-tree";
import { officeKinds } from "../objects/office-kinds";
import { isInstanceOf } from "../objects/vba-instance";
import { isReference } from "../references";
import type { SessionState, VbaFrame } from "../session-state";
import { VbaError, vbaCompileError } from "../values/failures";
import { isObjectValue, isVbaInstance, isVbaNothing } from "../values/vba-value";
import { evaluate } from "./evaluate";
import { variableOf } from "./find-cell";
import { classNamed, isDictionaryKind, isObjectKind, isOfKind, isVariantKind } from "./kinds";

const asked = new Set(["name", "member", "call", "with"]);

export function typeOf(
  session: SessionState,
  { value: node, kind }: TypeOfNode,
  frame: VbaFrame,
): boolean {
  if (!asked.has(node.type))
    throw vbaCompileError("TypeOf requires a variable or accessible object member.");
  const isClass = classNamed(session, kind) !== undefined;
  const isBuiltIn = kind === "object" || kind === "collection" || isDictionaryKind(kind);
  if (!isClass && !isBuiltIn && !officeKinds.has(kind))
    throw vbaCompileError("TypeOf requires a supported object type; this type is not implemented.");
  const cell = node.type === "name" ? variableOf(session, frame, node) : undefined;
  if (cell && !isVariantKind(cell.kind) && !isObjectKind(session, cell.kind))
    throw vbaCompileError("TypeOf requires an object or Variant variable.");
  const value = evaluate(session, node, frame);
  if (isVbaNothing(value)) throw new VbaError(91);
  if (value === undefined || isReference(value)) return false;
  if (kind === "object") return isObjectValue(value);
  if (isVbaInstance(value)) return isClass && isInstanceOf(value, kind);
  return !isClass && isOfKind(session, value, kind);
}
