// ReDim and Erase.

import type { Expression, RedimItem } from "../../language/syntax-tree";
import type { VbaBinding } from "../binding";
import { argumentBinding } from "../evaluate/argument-binding";
import { lvalue } from "../evaluate/assignment-target";
import { variable } from "../evaluate/find-cell";
import { isVariantKind } from "../evaluate/kinds";
import { arrayBounds, elementConversion, sameKind } from "../evaluate/variables";
import { assertVbaValueUnlocked, VbaArray } from "../objects/vba-array";
import type { SessionState, VbaFrame } from "../session-state";
import { VbaError, vbaCompileError } from "../values/failures";
import { isVbaArray, type VbaValue } from "../values/vba-value";

export function redim(
  session: SessionState,
  { target, bounds, kind: asKind }: RedimItem,
  preserve: boolean,
  frame: VbaFrame,
): void {
  const cell =
    target.type === "name"
      ? variable(session, frame, target.name, true)
      : argumentBinding(session, target, frame);
  const current = resizable(cell);
  if (cell.isArray && !isVariantKind(cell.kind) && asKind && !sameKind(asKind, cell.kind))
    throw new VbaError(13);
  const kind = asKind ?? current?.kind ?? cell.kind;
  const convert =
    current && sameKind(current.kind, kind) ? current.convert : elementConversion(session, kind);
  const array = current ?? new VbaArray(undefined, kind, convert);
  cell.set(array.resize(arrayBounds(session, bounds, frame), preserve, kind, convert));
}

/** The array that the cell holds, or nothing when it is still Empty. */
function resizable(cell: VbaBinding): VbaArray | undefined {
  if (cell.temporary || cell.constant)
    throw vbaCompileError("ReDim requires a resizable array variable.");
  if (cell.fixed) throw new VbaError(10, "Array already dimensioned.");
  if (!cell.isArray && !isVariantKind(cell.kind)) throw new VbaError(13);
  return arrayIn(cell.get());
}

function arrayIn(value: VbaValue): VbaArray | undefined {
  if (value !== undefined && !isVbaArray(value)) throw new VbaError(13);
  return value;
}

/** An array with fixed bounds begins anew; any other has no elements afterwards. */
export function erase(session: SessionState, target: Expression, frame: VbaFrame): void {
  const cell = lvalue(session, target, frame);
  const array = arrayIn(cell.get());
  if (!array) throw new VbaError(13);
  if (cell.fixed) return array.reset();
  assertVbaValueUnlocked(array);
  cell.set(new VbaArray(undefined, array.kind, array.convert, array.initialize));
}
