// Arrays: one flat list of elements, the first index varying fastest. An array is a
// value, so whoever stores it gets a copy. A copy shares the elements until one side
// writes. Somebody who works on an element locks its array: it then neither grows nor
// goes away.

import { VbaError, vbaLimitError } from "../values/failures";
import { isVbaArray, isVbaNothing, isVbaRecord, type VbaValue } from "../values/vba-value";
import { HeldValues } from "./held-values";

export type VbaBounds = readonly [lower: number, upper: number];

const mostDimensions = 8;
const mostElements = 20_000;
const deepestNesting = 16;
const leastBound = -2_147_483_648;
const largestBound = 2_147_483_647;

/** The elements, maybe of several arrays. */
type Store = {
  readonly items: VbaValue[];
  shared: boolean;
  /** Some of them are arrays or records, which change in place. So these are copied at once. */
  nested: boolean;
};

export class VbaArray {
  readonly tag = "array";
  /** The number of elements. */
  readonly length: number;
  private store: Store;
  /** How many hold the array in place. */
  private locks = 0;
  private factory: (() => VbaValue) | undefined;
  /** Made by ReDim, and still nobody's. */
  private isFresh = false;
  private readonly holders = new HeldValues();

  constructor(
    readonly bounds: readonly VbaBounds[] | undefined, // none while it has no size
    readonly kind?: string | undefined, // of its elements; none for Variant
    /** Applied to every value that is stored. */
    readonly convert: (value: VbaValue) => VbaValue = (value) => value,
    readonly initialize: () => VbaValue = () => convert(undefined),
    store?: Store,
  ) {
    this.length = bounds ? elementCount(bounds) : 0;
    this.store = store ?? initialStore(this.length, initialize);
  }

  /** An array whose elements are given one by one, in flat order. */
  static filled(
    bounds: readonly VbaBounds[],
    kind: string | undefined,
    next: () => VbaValue,
    convert?: (value: VbaValue) => VbaValue,
  ): VbaArray {
    const items = Array.from({ length: elementCount(bounds) }, next);
    return new VbaArray(bounds, kind, convert, undefined, newStore(items));
  }

  /** The flat position of an element. */
  offset(indices: readonly number[]): number {
    const { bounds } = this;
    if (!bounds || indices.length !== bounds.length) throw new VbaError(9);
    let position = 0;
    let stride = 1;
    for (let at = 0; at < bounds.length; at++) {
      const [lower, upper] = bounds[at]!;
      const index = indices[at]!;
      if (!(index >= lower && index <= upper) || !Number.isInteger(index)) throw new VbaError(9);
      position += (index - lower) * stride;
      stride *= upper - lower + 1;
    }
    return position;
  }

  valueAt(position: number): VbaValue {
    const value = this.peekAt(position);
    if (!this.factory || (value !== undefined && !isVbaNothing(value))) return value;
    const made = this.factory();
    this.holders.changed(undefined, made);
    return (this.owned().items[position] = made);
  }

  /** As `valueAt`, but an As New element that holds nothing stays so. */
  peekAt(position: number): VbaValue {
    if (!this.bounds || !(position >= 0 && position < this.length)) throw new VbaError(9);
    return this.store.items[position];
  }

  get(indices: readonly number[]): VbaValue {
    return this.valueAt(this.offset(indices));
  }

  set(indices: readonly number[], value: VbaValue): void {
    this.put(this.offset(indices), this.convert(cloneVbaValue(value)));
  }

  /** A record takes over the new fields and stays the same one. */
  private put(position: number, value: VbaValue): void {
    const current = this.store.items[position];
    if (isVbaRecord(current) && isVbaRecord(value)) return current.replace(value);
    assertVbaValueUnlocked(current);
    this.holders.changed(current, value);
    const store = this.owned();
    store.items[position] = value;
    store.nested ||= isNested(value);
  }

  /** The elements, for this array alone to change. */
  private owned(): Store {
    if (this.store.shared) this.store = flatStore(this.store.items.slice(0, this.length));
    return this.store;
  }

  /** The elements as they are, without making instances. */
  elements(): readonly VbaValue[] {
    const { items } = this.store;
    return items.length === this.length ? items : items.slice(0, this.length);
  }

  /** The elements that hold other values. */
  held(): readonly VbaValue[] {
    return this.holders.among(() => this.elements());
  }

  /** Erase of an array with fixed bounds. */
  reset(): void {
    const fresh = initialStore(this.length, this.initialize);
    this.elements().forEach(assertVbaValueUnlocked);
    fresh.items.forEach((value, position) => this.put(position, value));
  }

  /** Takes the elements of an array with the same bounds, which nobody else holds. */
  takeOver(other: VbaArray): void {
    other.elements().forEach((value, position) => this.put(position, value));
  }

  /** LBound and UBound; the dimensions count from 1. */
  bound(dimension: number, upper: boolean): number {
    const pair = this.bounds?.[dimension - 1];
    if (!pair) throw new VbaError(9);
    return pair[upper ? 1 : 0];
  }

  /** ReDim: a new array, for the caller to store. */
  resize(
    bounds: readonly VbaBounds[],
    preserve: boolean,
    kind: string | undefined,
    convert: (value: VbaValue) => VbaValue,
  ): VbaArray {
    assertVbaValueUnlocked(this);
    const isSameKind = (kind ?? "variant") === (this.kind ?? "variant");
    const initialize = isSameKind ? this.initialize : undefined;
    const store = preserve && this.bounds ? this.grown(bounds, isSameKind) : undefined;
    const resized = new VbaArray(bounds, kind, convert, initialize, store);
    resized.isFresh = true;
    return resized;
  }

  /**
   * The elements for new bounds. The list goes on in the new array, so that one which
   * grows element by element isn't copied each time. Nobody works on an element meanwhile,
   * since that would have locked the array.
   */
  private grown(bounds: readonly VbaBounds[], isSameKind: boolean): Store {
    if (!isSameKind || !differsAtEnd(this.bounds!, bounds))
      throw new VbaError(
        9,
        "ReDim Preserve can change only the upper bound of the last dimension.",
      );
    const length = elementCount(bounds);
    const store = this.owned();
    store.items.length = Math.min(this.length, store.items.length);
    const added = Math.max(0, length - this.length);
    const fresh = initialStore(added, this.initialize);
    for (const value of fresh.items) store.items.push(value);
    store.nested ||= fresh.nested;
    return store;
  }

  copy(depth: number, budget: CopyBudget): VbaArray {
    if (this.isFresh) {
      this.isFresh = false;
      return this;
    }
    if (depth > deepestNesting) throw vbaLimitError("VBA array nesting limit reached.");
    budget.left -= this.length;
    if (budget.left < 0) throw vbaLimitError("VBA nested array exceeds 20,000 entries.");
    const { bounds, kind, convert, initialize } = this;
    return new VbaArray(bounds, kind, convert, initialize, this.copiedStore(depth, budget));
  }

  private copiedStore(depth: number, budget: CopyBudget): Store {
    if (this.store.nested) return newStore(copiedItems(this.elements(), depth + 1, budget));
    if (this.store.items.length !== this.length) return flatStore([...this.elements()]);
    this.store.shared = true;
    return this.store;
  }

  lock(): () => void {
    this.locks++;
    locked++;
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      this.locks--;
      locked--;
    };
  }

  assertUnlocked(): void {
    if (this.locks > 0) throw new VbaError(10);
    if (this.store.nested) this.elements().forEach(assertVbaValueUnlocked);
  }

  instantiateWith(factory: (() => VbaValue) | undefined): void {
    this.factory = factory;
  }
}

/** All locks there are. Without any, no array needs to be searched for them. */
let locked = 0;

export function heldLocks(): number {
  return locked;
}

function newStore(items: VbaValue[]): Store {
  return { items, shared: false, nested: items.some(isNested) };
}

/** Of elements that hold no others. */
function flatStore(items: VbaValue[]): Store {
  return { items, shared: false, nested: false };
}

function isNested(value: VbaValue): boolean {
  return isVbaArray(value) || isVbaRecord(value);
}

function elementCount(bounds: readonly VbaBounds[]): number {
  if (bounds.length < 1 || bounds.length > mostDimensions) throw new VbaError(9);
  let count = 1;
  for (const [lower, upper] of bounds) {
    const isWhole = Number.isInteger(lower) && Number.isInteger(upper);
    if (!isWhole || lower < leastBound || upper > largestBound || upper < lower - 1)
      throw new VbaError(9);
    count *= upper - lower + 1;
  }
  if (count > mostElements) throw vbaLimitError("VBA array exceeds 20,000 entries.");
  return count;
}

/** Arrays and records are made anew for each element; anything else may be the same value. */
function initialStore(count: number, initialize: () => VbaValue): Store {
  if (count === 0) return flatStore([]);
  const first = initialize();
  if (!isNested(first)) return flatStore(new Array<VbaValue>(count).fill(first));
  const items = Array.from({ length: count }, (_, at) => (at === 0 ? first : initialize()));
  return { items, shared: false, nested: true };
}

/** Only then do the elements keep their places. */
function differsAtEnd(old: readonly VbaBounds[], bounds: readonly VbaBounds[]): boolean {
  const last = old.length - 1;
  return (
    old.length === bounds.length &&
    old.every(
      ([lower, upper], at) => lower === bounds[at]![0] && (at === last || upper === bounds[at]![1]),
    )
  );
}

// --- Locks ----------------------------------------------------------------------

/** Keeps the array in place until the answer is called. */
export function lockVbaArray(array: VbaArray): () => void {
  return array.lock();
}

/** Error 10 when the value is a locked array or holds one. */
export function assertVbaValueUnlocked(value: VbaValue): void {
  if (locked === 0) return;
  if (isVbaRecord(value)) value.assertReplaceable();
  else if (isVbaArray(value)) value.assertUnlocked();
}

/** Elements of an As New array that hold nothing are made by the factory when read. */
export function bindVbaArrayInstantiation(
  array: VbaArray,
  factory: (() => VbaValue) | undefined,
): VbaArray {
  array.instantiateWith(factory);
  return array;
}

// --- Copies ---------------------------------------------------------------------

/** How many elements and fields one copy may still take. */
export type CopyBudget = { left: number };

/** Arrays and records copied, everything else as it is. */
export function cloneVbaValue(
  value: VbaValue,
  depth = 0,
  budget: CopyBudget = { left: mostElements },
): VbaValue {
  if (typeof value !== "object") return value;
  if (value.tag === "array") return value.copy(depth, budget);
  return value.tag === "record" ? value.clone(depth, budget) : value;
}

function copiedItems(items: readonly VbaValue[], depth: number, budget: CopyBudget): VbaValue[] {
  return items.map((item) => cloneVbaValue(item, depth, budget));
}

// --- Arrays from lists, and back ------------------------------------------------

export function vbaArrayOf(values: readonly VbaValue[], lower = 0): VbaArray {
  let position = 0;
  const next = () => cloneVbaValue(values[position++]);
  return VbaArray.filled([[lower, lower + values.length - 1]], undefined, next);
}

/** Two dimensions, both from 1. */
export function vbaMatrix(rows: readonly (readonly VbaValue[])[]): VbaArray {
  const width = rows[0]?.length ?? 0;
  const bounds: VbaBounds[] = [
    [1, rows.length],
    [1, width],
  ];
  let position = 0;
  return VbaArray.filled(bounds, undefined, () => {
    const [row, column] = [position % rows.length, Math.floor(position / rows.length)];
    position++;
    return cloneVbaValue(rows[row]![column]);
  });
}

export type PlainRows = VbaValue | readonly PlainRows[];

/** An array as lists, by rows when it has two dimensions; any other value as it is. */
export function arrayRows(value: VbaValue): PlainRows {
  if (!isVbaArray(value)) return value;
  const { bounds } = value;
  if (!bounds) throw new VbaError(9);
  if (bounds.length !== 2)
    return Array.from({ length: value.length }, (_, at) => arrayRows(value.valueAt(at)));
  const [[top, bottom], [left, right]] = bounds as [VbaBounds, VbaBounds];
  return Array.from({ length: bottom - top + 1 }, (_, row) =>
    Array.from({ length: right - left + 1 }, (__, col) => value.get([top + row, left + col])),
  );
}
