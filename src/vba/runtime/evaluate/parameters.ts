// How arguments become parameters. By reference, a parameter is the caller's own cell,
// if the argument is one; by value, it is a variable with a copy.

import type { Expression, VbaParameter } from "../../language/syntax-tree";
import { isRecordKind } from "../../language/record-definition";
import type { VbaBinding } from "../binding";
import { cloneVbaValue, lockVbaArray, vbaArrayOf } from "../objects/vba-array";
import type { SessionState, VbaFrame } from "../session-state";
import { VbaError, vbaCompileError } from "../values/failures";
import { isVbaArray, type VbaValue } from "../values/vba-value";
import { argumentBinding } from "./argument-binding";
import { isMissing } from "./find-cell";
import { isObjectKind, isVariantKind, kindValue } from "./kinds";
import type { OrderedArguments } from "./ordered-arguments";
import { scalar, variantArgument } from "./scalar";
import { declareCell, declareVariable, sameKind } from "./variables";

/** What a call still has to do: hand objects back if it succeeds, release locks always. */
export type CallEnd = { copyBack: (() => void)[]; release: (() => void)[] };

export function bindParameters(
  session: SessionState,
  params: readonly VbaParameter[],
  args: OrderedArguments,
  caller: VbaFrame,
  frame: VbaFrame,
  end: CallEnd,
): void {
  params.forEach((parameter, at) => {
    if (parameter.paramArray) return bindRest(session, parameter, args.slice(at), caller, frame);
    // What the caller didn't get itself stays left out. Only a Variant can tell.
    const isOpen = parameter.optional && parameter.byValue && isVariantKind(parameter.kind);
    const isLeftOut = isOpen && isMissing(session, args[at], caller);
    const node = isLeftOut ? undefined : args[at];
    if (!node && !parameter.optional)
      throw new VbaError(449, `Missing VBA argument ${parameter.name}`);
    const cell = node && !parameter.byValue ? argumentBinding(session, node, caller) : undefined;
    if (cell && !node?.parenthesized && !cell.temporary && !cell.constant)
      return bindReference(session, parameter, cell, frame, end);
    const value = cell ? cell.get() : node && variantArgument(session, node, caller);
    bindValue(session, parameter, node, value, caller, frame);
  });
}

function bindRest(
  session: SessionState,
  { name }: VbaParameter,
  nodes: OrderedArguments,
  caller: VbaFrame,
  frame: VbaFrame,
): void {
  const values = nodes.map((node) => node && variantArgument(session, node, caller));
  declareVariable(session, frame.locals, { name }, vbaArrayOf(values));
}

// --- By reference ---------------------------------------------------------------

/** These must be declared alike on both sides. */
const strictKinds = new Set(
  "byte boolean integer long longlong single double currency date string".split(" "),
);

function bindReference(
  session: SessionState,
  parameter: VbaParameter,
  cell: VbaBinding,
  frame: VbaFrame,
  end: CallEnd,
): void {
  checkReference(parameter, cell);
  for (const array of cell.arrayLocks ?? []) end.release.push(lockVbaArray(array));
  const { name, kind } = parameter;
  if (!parameter.array && isObjectKind(session, kind)) {
    if (!isObjectKind(session, cell.kind))
      throw vbaCompileError(`ByRef object argument type mismatch: ${name}`);
    if (cell.kind !== kind) {
      const local = declareVariable(session, frame.locals, parameter, cell.get());
      end.copyBack.push(() => cell.set(local.peek()));
      return;
    }
    kindValue(session, cell.get(), kind);
  }
  declareCell(frame.locals, name, sameKind(cell.kind, kind) ? cell : new Alias(cell, kind));
}

function checkReference({ name, kind, array }: VbaParameter, cell: VbaBinding): void {
  if (isRecordKind(kind) && !array) {
    if (cell.kind !== kind || cell.isArray)
      throw vbaCompileError(`ByRef user-defined Type argument mismatch: ${name}`);
  } else if (array) {
    const value = cell.get();
    if (!isVbaArray(value) || !sameKind(value.kind, kind))
      throw vbaCompileError(`ByRef array argument type mismatch: ${name}`);
  } else if (cell.isArray ? !isVariantKind(kind) : strictKinds.has(kind!) && cell.kind !== kind)
    throw vbaCompileError(`ByRef argument type mismatch: ${name}`);
}

/** The caller's cell under the kind that the parameter declares. */
class Alias implements VbaBinding {
  constructor(
    private readonly cell: VbaBinding,
    readonly kind: string | undefined,
  ) {}

  get storage() {
    return this.cell.storage;
  }
  get isArray() {
    return this.cell.isArray;
  }
  get fixed() {
    return this.cell.fixed;
  }
  get missing() {
    return this.cell.missing;
  }
  get arrayLocks() {
    return this.cell.arrayLocks;
  }
  peek() {
    return this.cell.peek();
  }
  get() {
    return this.cell.get();
  }
  set(value: VbaValue) {
    this.cell.set(value);
  }
}

// --- By value -------------------------------------------------------------------

function bindValue(
  session: SessionState,
  parameter: VbaParameter,
  node: Expression | undefined,
  argument: VbaValue,
  caller: VbaFrame,
  frame: VbaFrame,
): void {
  const { name, kind, fallback, array } = parameter;
  if (isRecordKind(kind) && !array && node?.parenthesized)
    throw vbaCompileError(
      "A user-defined Type argument requires variable storage, without extra parentheses.",
    );
  const value = node || !fallback ? argument : variantArgument(session, fallback, frame);
  if (array) return bindArray(parameter, value, frame);
  const isData = !isVariantKind(kind) && !isRecordKind(kind) && !isObjectKind(session, kind);
  const given = isData && value !== undefined ? scalar(session, value, caller) : value;
  const variable = declareVariable(session, frame.locals, { name, kind }, given);
  variable.missing = !node && !fallback && isVariantKind(kind);
}

/** An array of its own, which only takes arrays of the same kind. */
function bindArray({ name, kind }: VbaParameter, value: VbaValue, frame: VbaFrame): void {
  const copyOf = (array: VbaValue, description?: string) => {
    if (isVbaArray(array) && sameKind(array.kind, kind)) return cloneVbaValue(array);
    throw new VbaError(13, description);
  };
  let content = copyOf(value, "Array parameter requires an array of the declared element type.");
  declareCell(frame.locals, name, {
    kind,
    isArray: true,
    peek: () => content,
    get: () => content,
    set: (next) => {
      content = copyOf(next);
    },
  });
}
