// The names of a record's entries in their order. Listing the cells of a large worksheet
// takes five times as long as reading them all, and every opening and edit asks several times.

const large = 1_000; // entries
const mostKnown = 400_000; // names in all lists: undo keeps many records

type Lists = {
  readonly names: WeakMap<object, readonly string[]>;
  readonly values: WeakMap<object, readonly unknown[]>;
  readonly changes: WeakMap<object, { before: WeakRef<object>; changed: readonly string[] }>;
  readonly latest: { record: WeakRef<object>; length: number }[];
  length: number; // of all lists of names
};

/** A page and its bridge are two programs that speak of the same records. */
const shared = globalThis as { tamwickEntryNames?: Lists };
const known = (shared.tamwickEntryNames ??= {
  names: new WeakMap(),
  values: new WeakMap(),
  changes: new WeakMap(),
  latest: [],
  length: 0,
});

/** Only for records that never change in place. */
export function entryNames(record: object): readonly string[] {
  const names = known.names.get(record) ?? Object.keys(record);
  if (names.length >= large && !known.names.has(record)) rememberEntryNames(record, names);
  return names;
}

/** The same for any record: nothing where the names are not known yet. */
export function knownEntryNames(record: object): readonly string[] | undefined {
  return known.names.get(record);
}

/** The entries themselves in the same order, where whoever made the record had them listed. */
export function knownEntryValues<Value>(
  record: Readonly<Record<string, Value>>,
): readonly Value[] | undefined {
  return known.values.get(record) as readonly Value[] | undefined;
}

/** For whoever makes a record along a list. */
export function rememberEntryNames(
  record: object,
  names: readonly string[],
  values?: readonly unknown[],
): void {
  known.names.set(record, names);
  if (values) known.values.set(record, values);
  known.latest.push({ record: new WeakRef(record), length: names.length });
  known.length += names.length;
  while (known.length > mostKnown) {
    const oldest = known.latest.shift()!;
    known.length -= oldest.length;
    const forgotten = oldest.record.deref();
    if (!forgotten) continue;
    known.names.delete(forgotten);
    known.values.delete(forgotten);
  }
}

const fewChanges = 16;

/** For whoever copies a record and changes some entries of it, but neither adds nor drops any. */
export function rememberChanged(record: object, before: object, changed: readonly string[]): void {
  if (changed.length <= fewChanges)
    known.changes.set(record, { before: new WeakRef(before), changed });
}

/**
 * The only names under which two records may differ, where one was made from the other. Comparing
 * all entries of a large worksheet after every key would be felt.
 */
export function changedNames(one: object, other: object): readonly string[] | undefined {
  const [first, second] = [known.changes.get(one), known.changes.get(other)];
  if (first?.before.deref() === other) return first.changed;
  return second?.before.deref() === one ? second.changed : undefined;
}
