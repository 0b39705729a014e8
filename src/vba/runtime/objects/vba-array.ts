// Arrays: one flat list of elements, the first index varying fastest. An array is a
// value: whoever stores it gets a copy, which shares the elements until one side writes.

import { notBuilt } from "../not-built";
import type { VbaValue } from "../values/vba-value";

export type VbaBounds = readonly [lower: number, upper: number];

export class VbaArray {
  readonly tag = "array";

  constructor(
    readonly bounds: readonly VbaBounds[] | undefined, // none while it has no size
    readonly kind?: string | undefined, // of its elements; none for Variant
    /** Applied to every value that is stored. */
    readonly convert: (value: VbaValue) => VbaValue = (value) => value,
    readonly initialize: () => VbaValue = () => convert(undefined),
  ) {}

  /** The flat position of an element. */
  offset(_indices: readonly number[]): number {
    return notBuilt("VbaArray.offset");
  }

  valueAt(_position: number): VbaValue {
    return notBuilt("VbaArray.valueAt");
  }

  /** As `valueAt`, but an As New element that holds nothing stays so. */
  peekAt(_position: number): VbaValue {
    return notBuilt("VbaArray.peekAt");
  }

  get(indices: readonly number[]): VbaValue {
    return this.valueAt(this.offset(indices));
  }

  set(_indices: readonly number[], _value: VbaValue): void {
    notBuilt("VbaArray.set");
  }

  /** The number of elements. */
  get length(): number {
    return notBuilt("VbaArray.length");
  }

  /** Erase of an array with fixed bounds. */
  reset(): void {
    notBuilt("VbaArray.reset");
  }

  /** LBound and UBound; the dimensions count from 1. */
  bound(_dimension: number, _upper: boolean): number {
    return notBuilt("VbaArray.bound");
  }

  /** ReDim: a new array, for the caller to store. */
  resize(
    _bounds: readonly VbaBounds[],
    _preserve: boolean,
    _kind: string | undefined,
    _convert: (value: VbaValue) => VbaValue,
  ): VbaArray {
    return notBuilt("VbaArray.resize");
  }
}

/** Keeps the array in place until the answer is called. */
export function lockVbaArray(_array: VbaArray): () => void {
  return notBuilt("lockVbaArray");
}

/** Error 10 when the value is a locked array or holds one. */
export function assertVbaValueUnlocked(_value: VbaValue): void {}

/** Elements of an As New array that hold nothing are made by the factory when read. */
export function bindVbaArrayInstantiation(
  _array: VbaArray,
  _factory: (() => VbaValue) | undefined,
): VbaArray {
  return notBuilt("bindVbaArrayInstantiation");
}

/** Arrays and records copied, everything else as it is. */
export function cloneVbaValue(value: VbaValue): VbaValue {
  return value;
}

export function vbaArrayOf(_values: readonly VbaValue[], _lower = 0): VbaArray {
  return notBuilt("vbaArrayOf");
}

/** Two dimensions, both from 1. */
export function vbaMatrix(_rows: readonly (readonly VbaValue[])[]): VbaArray {
  return notBuilt("vbaMatrix");
}

export type PlainRows = VbaValue | readonly PlainRows[];

/** An array as lists, by rows when it has two dimensions; any other value as it is. */
export function arrayRows(_value: VbaValue): PlainRows {
  return notBuilt("arrayRows");
}
