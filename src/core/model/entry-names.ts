// The names of a record's entries in their order. Listing the cells of a large worksheet
// takes five times as long as reading them all, and every opening and edit asks several times.

const large = 1_000; // entries
const mostKnown = 400_000; // names in all lists: undo keeps many records

const known = new WeakMap<object, readonly string[]>();
const knownValues = new WeakMap<object, readonly unknown[]>();
const latest: { record: WeakRef<object>; length: number }[] = [];
let knownLength = 0;

/** Only for records that never change in place. */
export function entryNames(record: object): readonly string[] {
  const names = known.get(record) ?? Object.keys(record);
  if (names.length >= large && !known.has(record)) rememberEntryNames(record, names);
  return names;
}

/** The same for any record: nothing where the names are not known yet. */
export function knownEntryNames(record: object): readonly string[] | undefined {
  return known.get(record);
}

/** The entries themselves in the same order, where whoever made the record had them listed. */
export function knownEntryValues<Value>(
  record: Readonly<Record<string, Value>>,
): readonly Value[] | undefined {
  return knownValues.get(record) as readonly Value[] | undefined;
}

/** For whoever makes a record along a list. */
export function rememberEntryNames(
  record: object,
  names: readonly string[],
  values?: readonly unknown[],
): void {
  known.set(record, names);
  if (values) knownValues.set(record, values);
  latest.push({ record: new WeakRef(record), length: names.length });
  knownLength += names.length;
  while (knownLength > mostKnown) {
    const oldest = latest.shift()!;
    knownLength -= oldest.length;
    const forgotten = oldest.record.deref();
    if (!forgotten) continue;
    known.delete(forgotten);
    knownValues.delete(forgotten);
  }
}
