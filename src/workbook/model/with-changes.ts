// Edits share what they don't change: undo, drafts and caches know unchanged records by
// their identity.

/** The record with these members. When it has them already, it comes back itself. */
export function withChanges<Model extends object>(record: Model, members: Partial<Model>): Model {
  for (const name in members)
    if (members[name] !== record[name] || !(name in record)) return { ...record, ...members };
  return record;
}

/** A list that comes back itself when `change` gives every entry back. Nothing removes an entry. */
export function withEntries<Entry>(
  list: Entry[],
  change: (entry: Entry) => Entry | undefined,
): Entry[] {
  const changed = list.map(change);
  if (changed.every((entry, at) => entry === list[at])) return list;
  return changed.filter((entry) => entry !== undefined);
}
