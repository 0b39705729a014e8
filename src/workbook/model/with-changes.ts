// Edits share what they don't change: undo, drafts and caches know unchanged records by
// their identity.

/**
 * The record with these members, without those that are undefined. It comes back itself
 * when nothing is different.
 */
export function withChanges<Model extends object>(record: Model, members: Partial<Model>): Model {
  const names = Object.keys(members) as (keyof Model)[];
  if (names.every((name) => members[name] === record[name])) return record;
  const changed = { ...record, ...members };
  for (const name of names) if (changed[name] === undefined) delete changed[name];
  return changed;
}

/** The changed entries, without those that are undefined, or the same list. */
export function withEntries<Entry>(
  list: Entry[],
  change: (entry: Entry) => Entry | undefined,
): Entry[] {
  const changed = list.map(change);
  if (changed.every((entry, at) => entry === list[at])) return list;
  return changed.filter((entry) => entry !== undefined);
}
