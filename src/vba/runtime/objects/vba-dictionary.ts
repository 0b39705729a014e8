// The Scripting Dictionary: items under keys of any kind. Numbers of the same value are
// one key, however they are kept, and objects are keys by their identity.

import { compareNumeric } from "../values/arithmetic";
import { numericNumber } from "../values/conversions";
import { VbaError, vbaFailure, vbaLimitError } from "../values/failures";
import {
  isObjectValue,
  isVbaArray,
  isVbaNull,
  isVbaNumeric,
  type VbaValue,
} from "../values/vba-value";
import { HeldValues } from "./held-values";
import { cloneVbaValue, type VbaArray, vbaArrayOf } from "./vba-array";
import { instanceTarget } from "./vba-instance";

const mostEntries = 20_000;
const longestKey = 100_000;

/**
 * The key is kept as it was given, beside its token. With `compareMode` 1, "Abc" is found by the
 * token "string:abc" but still listed as "Abc".
 */
type Entry = { key: VbaValue; value: VbaValue };
/**
 * The prefixes keep text and numbers apart: "1" becomes "string:1" and 1 becomes "number:1".
 * Object tokens are compared by identity, as a Map does.
 */
type Token = string | object;

export class VbaDictionary {
  readonly tag = "dictionary";
  version = 0; // counts what is added, removed and renamed
  compareMode = 0; // 1 ignores case
  /**
   * The Map's insertion order is the order in which keys and items are listed. `rename` puts a new
   * Map here.
   */
  private entries = new Map<Token, Entry>();
  private readonly holders = new HeldValues();

  /**
   * `tick` runs for each token made and for each entry that is listed or moved by a rename.
   */
  constructor(private readonly tick: () => void = () => {}) {}

  get count(): number {
    return this.entries.size;
  }

  /** The keys and items that hold other values. */
  held(): readonly VbaValue[] {
    return this.holders.among(() =>
      [...this.entries.values()].flatMap(({ key, value }) => [key, value]),
    );
  }

  /** Keys with the same token are the same key. */
  private token(key: VbaValue): Token {
    this.tick();
    if (isVbaArray(key)) throw new VbaError(5);
    if (isVbaNull(key)) return "null";
    if (typeof key === "string") return `string:${this.comparable(key)}`;
    if (isObjectValue(key)) return instanceTarget(key);
    const number = numericNumber(key);
    if (!Number.isFinite(number)) throw new VbaError(13);
    // The token is made from a double, so a number that a double can't hold exactly is refused.
    // Otherwise 9007199254740993 could end up under the token of 9007199254740992.
    if (isVbaNumeric(key) && !("value" in key) && compareNumeric(key, number) !== 0)
      throw vbaFailure("High-precision Dictionary numeric keys are not implemented yet.");
    return `number:${number}`;
  }

  private comparable(key: string): string {
    if (key.length > longestKey)
      throw vbaLimitError("VBA dictionary key exceeds 100,000 characters.");
    if (this.compareMode === 0) return key;
    if (/[^\0-\x7f]/.test(key))
      throw vbaFailure(
        "Locale-specific non-ASCII Dictionary key comparisons are not implemented yet.",
      );
    return key.toLowerCase();
  }

  setCompareMode(mode: number): void {
    // Stored tokens depend on the mode. If it changed while there are entries, "Abc" would stay
    // under "string:Abc" while lookups asked for "string:abc". Setting the current mode again is
    // allowed.
    if (mode < 0 || (this.entries.size > 0 && mode !== this.compareMode)) throw new VbaError(5);
    if (mode > 1)
      throw vbaFailure("Locale/database Dictionary comparison modes are not implemented yet.");
    this.compareMode = mode;
  }

  add(key: VbaValue, value: VbaValue): void {
    const token = this.token(key);
    if (this.entries.has(token)) throw keyInUse();
    this.insert(token, key, value);
  }

  private insert(token: Token, key: VbaValue, value: VbaValue): void {
    // Checked before anything is stored, so a full dictionary stays as it was. Replacing the item
    // of an existing key doesn't come through here.
    if (this.entries.size >= mostEntries)
      throw vbaLimitError("VBA dictionary exceeds 20,000 entries.");
    this.entries.set(token, { key: cloneVbaValue(key), value: cloneVbaValue(value) });
    this.holders.changed(key, value);
    this.version++;
  }

  /** Reading a missing key adds it. */
  item(key: VbaValue): VbaValue {
    const token = this.token(key);
    const entry = this.entries.get(token);
    if (entry) return cloneVbaValue(entry.value);
    // This counts as an addition: one read of a missing key in an empty dictionary makes `count` 1
    // and raises `version`.
    this.insert(token, key, undefined);
    return undefined;
  }

  /**
   * Adds a missing key, where `add` would refuse an existing one. Replacing an item leaves
   * `version` and the stored key alone.
   */
  setItem(key: VbaValue, value: VbaValue): void {
    const token = this.token(key);
    const entry = this.entries.get(token);
    if (!entry) return this.insert(token, key, value);
    // Must come before the assignment, which overwrites the old value that is passed here.
    this.holders.changed(entry.value, value);
    entry.value = cloneVbaValue(value);
  }

  exists(key: VbaValue): boolean {
    return this.entries.has(this.token(key));
  }

  remove(key: VbaValue): void {
    const token = this.token(key);
    const entry = this.entries.get(token);
    if (!entry) throw notFound();
    this.entries.delete(token);
    this.holders.changed(entry.key, entry.value);
    this.version++;
  }

  removeAll(): void {
    if (this.entries.size === 0) return;
    this.entries.clear();
    this.holders.forget();
    this.version++;
  }

  /** The entry keeps its place. */
  rename(key: VbaValue, newKey: VbaValue): void {
    // With `compareMode` 1, "a" and "A" give the same token, so that rename returns early and the
    // stored spelling stays.
    const [from, to] = [this.token(key), this.token(newKey)];
    if (!this.entries.has(from)) throw notFound();
    if (from === to) return;
    if (this.entries.has(to)) throw keyInUse();
    // Deleting and setting in the same Map would move the entry to the end. Rebuilding turns a, b,
    // c into a, x, c when b becomes x.
    const renamed = new Map<Token, Entry>();
    for (const [token, entry] of this.entries) {
      this.tick();
      if (token === from) renamed.set(to, { key: cloneVbaValue(newKey), value: entry.value });
      else renamed.set(token, entry);
    }
    // Assigned only after the loop, so an error on the way leaves the old entries in use.
    this.entries = renamed;
    this.holders.changed(key, newKey);
    this.version++;
  }

  keys(): VbaArray {
    return this.list(({ key }) => key);
  }

  items(): VbaArray {
    return this.list(({ value }) => value);
  }

  private list(part: (entry: Entry) => VbaValue): VbaArray {
    // The array counts from 0 and holds copies of arrays and records. An empty dictionary gives
    // the bounds 0 to -1, which `elementCount` accepts as no elements.
    return vbaArrayOf(
      Array.from(this.entries.values(), (entry) => {
        this.tick();
        return part(entry);
      }),
    );
  }
}

/** To be thrown. */
function keyInUse(): VbaError {
  return new VbaError(457, "This key is already associated with an element of this collection.");
}

/** To be thrown. */
function notFound(): VbaError {
  return new VbaError(32811, "Element not found");
}
