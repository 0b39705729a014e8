// This computer's own organizer is a file of the workspace, and sync may bring another computer's
// in its place. Where both were changed, neither may win: they are merged item by item. For that,
// each item keeps the names of its versions. One that knows the latest version of the other side
// rests on it. Where neither does, both were edited, and both stay.

import { sha256 } from "../../core/files/sha256";
import { sameValue } from "../../core/model/same-value";
import { organizerKinds, rowsOf, type OrganizerCache, type RowKind } from "./organizer-cache";

/** By kind and id, the oldest first. They outlive their item, so that it stays deleted. */
export type ItemVersions = ReadonlyMap<string, readonly string[]>;

type Row = { readonly id: string };

const kinds: readonly RowKind[] = [...organizerKinds, "drafts"];
const mostVersions = 100; // of each item

function withRows(cache: OrganizerCache, kind: RowKind, rows: readonly Row[]): OrganizerCache {
  return kind === "drafts"
    ? { ...cache, mail: { ...cache.mail, drafts: rows as OrganizerCache["mail"]["drafts"] } }
    : { ...cache, [kind]: rows };
}

/** The cache after a change, with a new version of each item that the change concerned. */
export function withVersions(before: OrganizerCache, after: OrganizerCache): OrganizerCache {
  const changed = kinds.flatMap((kind) => {
    const earlier = new Set(rowsOf(before, kind));
    const later = new Set(rowsOf(after, kind));
    const rows = [...earlier, ...later].filter((row) => earlier.has(row) !== later.has(row));
    return rows.map(({ id }) => `${kind} ${id}`);
  });
  if (changed.length === 0) return after;
  const versions = new Map(after.versions);
  // In the order of time, whatever computer they come from.
  const version = `${Date.now().toString(36)}-${crypto.randomUUID().slice(0, 8)}`;
  for (const name of new Set(changed))
    versions.set(name, [...(versions.get(name) ?? []), version].slice(-mostVersions));
  return { ...after, versions };
}

/** `one` itself where the other adds nothing. */
export function merged(one: OrganizerCache, other: OrganizerCache): OrganizerCache {
  let whole = one;
  const versions = new Map(one.versions);
  for (const kind of kinds) {
    const own = new Map(rowsOf(one, kind).map((row) => [row.id, row]));
    const theirs = new Map(rowsOf(other, kind).map((row) => [row.id, row]));
    const rows = new Map(own);
    for (const id of new Set([...own.keys(), ...theirs.keys()])) {
      const name = `${kind} ${id}`;
      const [mine, others] = [one, other].map((side) => side.versions?.get(name) ?? []);
      const sides = [
        { row: own.get(id), versions: mine! },
        { row: theirs.get(id), versions: others! },
      ] as const;
      const [kept, given] = newerFirst(sides);
      if (kept.row) rows.set(id, kept.row);
      else rows.delete(id);
      const passed = given.versions.filter((version) => !kept.versions.includes(version));
      const all = [...passed, ...kept.versions].slice(-mostVersions); // its own stays the latest
      if (all.length > 0) versions.set(name, all);
      if (!given.row || !areApart(kept, given)) continue;
      // The same on each computer that merges the two.
      const version = sha256(`${name} ${given.versions.at(-1)} ${JSON.stringify(given.row)}`);
      const copy = `${originOf(id)}.${version.slice(0, 32)}`; // servers take ids of 80 letters
      if (!versions.has(`${kind} ${copy}`)) rows.set(copy, { ...given.row, id: copy });
    }
    const isSame = rows.size === own.size && [...rows].every(([id, row]) => own.get(id) === row);
    if (!isSame) whole = withRows(whole, kind, [...rows.values()]);
  }
  return whole === one ? one : { ...whole, versions };
}

/** The id of the item that a version beside it comes from. */
export const originOf = (id: string) => id.split(".", 1)[0]!;

/**
 * The row that an edit changes, and the id of the edited one. Where another computer has changed the
 * row since its writer saw it, that is the version beside it which he saw, or a new one: both stay.
 */
export function rowToEdit<Edited extends Row>(
  rows: readonly Edited[],
  id: string | undefined,
  isAsSeen: (row: Edited) => boolean,
): { before: Edited | undefined; id: string } {
  const row = rows.find((other) => other.id === id);
  if (!row) return { before: undefined, id: id || crypto.randomUUID() };
  if (isAsSeen(row)) return { before: row, id: row.id };
  const origin = originOf(row.id);
  const before = rows.find((other) => originOf(other.id) === origin && isAsSeen(other));
  return { before, id: before?.id ?? `${origin}.${crypto.randomUUID()}` };
}

type Side = { row: Row | undefined; versions: readonly string[] };

const restsOn = (one: Side, other: Side) => {
  const latest = other.versions.at(-1);
  return latest === undefined ? one.versions.length > 0 : one.versions.includes(latest);
};

/** Neither side knew of the other's edit. A deletion gives way to it. */
function areApart(one: Side, other: Side): boolean {
  return (
    one.row !== undefined &&
    other.row !== undefined &&
    !sameValue(one.row, other.row) &&
    restsOn(one, other) === restsOn(other, one)
  );
}

function newerFirst([mine, others]: readonly [Side, Side]): [Side, Side] {
  const isOlder = restsOn(others, mine);
  if (sameValue(mine.row, others.row)) return [mine, others];
  if (restsOn(mine, others) !== isOlder) return isOlder ? [others, mine] : [mine, others];
  if (!mine.row || !others.row) return mine.row ? [mine, others] : [others, mine];
  // The same one on each computer that merges the two.
  const order = ({ row, versions }: Side) => `${versions.at(-1) ?? ""} ${JSON.stringify(row)}`;
  return order(mine) < order(others) ? [others, mine] : [mine, others];
}
