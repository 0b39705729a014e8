// The Collection: items in order, some with a text as their key. A For Each goes from
// item to item by their links, so it follows what is added and removed meanwhile.

import { VbaError, vbaFailure, vbaLimitError } from "../values/failures";
import { roundEven } from "../values/ratios";
import { isObjectValue, isVbaArray, isVbaRecord, type VbaValue } from "../values/vba-value";
import { cloneVbaValue } from "./vba-array";

const mostItems = 20_000;

type CollectionEntry = {
  readonly key: string | undefined; // in lower case
  readonly value: VbaValue;
  next: CollectionEntry | undefined;
  removed: boolean;
};

export class VbaCollection {
  readonly tag = "collection";
  version = 0; // counts every Add and Remove
  private readonly entries: CollectionEntry[] = [];
  private readonly keys = new Map<string, CollectionEntry>();
  private objects = 0;

  get count(): number {
    return this.entries.length;
  }

  /** The items themselves, in order. */
  items(): VbaValue[] {
    return this.entries.map(({ value }) => value);
  }

  /** By key or by position, which counts from 1. */
  item(index: VbaValue): VbaValue {
    if (typeof index !== "string") return cloneVbaValue(this.entries[this.position(index)]!.value);
    const entry = this.keys.get(normalKey(index));
    if (!entry) throw new VbaError(5);
    return cloneVbaValue(entry.value);
  }

  /** Where the item stands, from 0. */
  private position(index: VbaValue): number {
    if (typeof index === "string") {
      const entry = this.keys.get(normalKey(index));
      if (!entry) throw new VbaError(5);
      return this.entries.indexOf(entry);
    }
    if (typeof index !== "number" || !Number.isFinite(index)) throw new VbaError(13);
    const position = roundEven(index) - 1;
    if (position < 0 || position >= this.entries.length) throw new VbaError(5);
    return position;
  }

  add(value: VbaValue, key?: VbaValue, before?: VbaValue, after?: VbaValue): void {
    if (this.entries.length >= mostItems)
      throw vbaLimitError("VBA collection exceeds 20,000 entries.");
    if (before !== undefined && after !== undefined) throw new VbaError(5);
    const name = key === undefined ? undefined : normalKey(key);
    if (name !== undefined && this.keys.has(name))
      throw new VbaError(457, "This key is already associated with an element of this collection.");
    const at = this.insertionPoint(before, after);
    const entry: CollectionEntry = {
      key: name,
      value: cloneVbaValue(value),
      next: this.entries[at],
      removed: false,
    };
    const previous = this.entries[at - 1];
    if (previous) previous.next = entry;
    if (at === this.entries.length) this.entries.push(entry);
    else this.entries.splice(at, 0, entry);
    if (name !== undefined) this.keys.set(name, entry);
    this.objects += Number(isComplex(entry));
    this.version++;
  }

  private insertionPoint(before: VbaValue, after: VbaValue): number {
    if (before !== undefined) return this.position(before);
    return after === undefined ? this.entries.length : this.position(after) + 1;
  }

  remove(index: VbaValue): void {
    const at = this.position(index);
    const [entry] = this.entries.splice(at, 1) as [CollectionEntry];
    const previous = this.entries[at - 1];
    if (previous) previous.next = entry.next;
    entry.removed = true; // it keeps its link, for whoever stands on it
    if (entry.key !== undefined) this.keys.delete(entry.key);
    this.objects -= Number(isComplex(entry));
    this.version++;
  }

  enumerationStart(): CollectionEntry | undefined {
    return this.entries[0];
  }

  /** The next item that is still there. Each removed one on the way is charged for. */
  enumerationNext(
    entry: CollectionEntry | undefined,
    charge: () => void,
  ): { value: VbaValue; next: CollectionEntry | undefined } | undefined {
    let found = entry;
    for (; found?.removed; found = found.next) charge();
    return found && { value: cloneVbaValue(found.value), next: found.next };
  }

  /** Whether it holds arrays, records, or objects other than instances of classes. */
  holdsObjects(): boolean {
    return this.objects > 0;
  }
}

function isComplex({ value }: CollectionEntry): boolean {
  if (isVbaArray(value) || isVbaRecord(value)) return true;
  return isObjectValue(value) && value.tag !== "instance";
}

function normalKey(key: VbaValue): string {
  if (typeof key !== "string") throw new VbaError(13);
  if (/[^\0-\x7f]/.test(key))
    throw vbaFailure("Locale-specific non-ASCII collection keys are not implemented yet.");
  return key.toLowerCase();
}
