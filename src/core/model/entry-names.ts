// The names of a record's entries in their order. Listing the cells of a large worksheet
// takes five times as long as reading them all, and every edit asks several times.

const large = 1_000; // entries
const mostKnown = 4; // records: undo keeps many more, whose lists would fill the memory

const known = new WeakMap<object, readonly string[]>();
const latest: WeakRef<object>[] = [];

/** Only for records that never change in place. */
export function entryNames(record: object): readonly string[] {
  const names = known.get(record) ?? Object.keys(record);
  if (names.length >= large && !known.has(record)) rememberEntryNames(record, names);
  return names;
}

/** For whoever makes a record along a list. */
export function rememberEntryNames(record: object, names: readonly string[]): void {
  known.set(record, names);
  latest.push(new WeakRef(record));
  const oldest = latest.length > mostKnown && latest.shift()!.deref();
  if (oldest) known.delete(oldest);
}
