// This computer's own organizer is a file of the workspace, and sync may bring another computer's
// in its place. Where both were changed, they are merged row by row. No row in it ever changes: who
// edits one takes it out, and puts another in. So an id always stands for the same words, also on
// the server that they are sent to, and where two people have edited a row, both versions stay.

import {
  organizerKinds,
  rowsOf,
  type CacheEdit,
  type OrganizerCache,
  type RemovedRow,
  type RowKind,
} from "./organizer-cache";
import { wordingOf, type Row } from "./wording";

const kinds: readonly RowKind[] = [...organizerKinds, "drafts"];
const mostRemembered = 10_000; // rows

function withRows(cache: OrganizerCache, kind: RowKind, rows: readonly Row[]): OrganizerCache {
  return kind === "drafts"
    ? { ...cache, mail: { ...cache.mail, drafts: rows as OrganizerCache["mail"]["drafts"] } }
    : { ...cache, [kind]: rows };
}

/** Notes that somebody has deleted a row, or edited it: then `next` is in its place. */
export function noteTakenOut(
  cache: CacheEdit,
  kind: RowKind,
  { row, next }: { row: Row; next?: Row | undefined },
): void {
  const removed = { id: row.id, words: wordingOf(kind, row), next: next?.id ?? null };
  cache.removed = joined(cache.removed, [removed]);
}

/** The cache after a change, which also knows the rows that the change took out. */
export function withRemoved(before: OrganizerCache, after: OrganizerCache): OrganizerCache {
  const removed = kinds.flatMap((kind) => {
    const left = new Set(rowsOf(after, kind).map(({ id }) => id));
    const gone = rowsOf(before, kind).filter(({ id }) => !left.has(id));
    return gone.map((row) => ({ id: row.id, words: wordingOf(kind, row) }));
  });
  return removed.length === 0 ? after : { ...after, removed: joined(after.removed, removed) };
}

/** Who has taken a row out knows more of it than who has sent it. */
function joined(
  earlier: readonly RemovedRow[] = [],
  later: readonly RemovedRow[] = [],
): readonly RemovedRow[] {
  const rows = new Map<string, RemovedRow>();
  for (const row of [...earlier, ...later]) {
    const known = rows.get(row.id);
    if (!known || (known.next === undefined && row.next !== undefined)) rows.set(row.id, row);
  }
  return [...rows.values()].slice(-mostRemembered);
}

/** `one` itself where the other adds nothing. */
export function merged(one: OrganizerCache, other: OrganizerCache): OrganizerCache {
  const removed = joined(one.removed, other.removed);
  const gone = new Set(removed.map(({ id }) => id));
  let whole = one;
  for (const kind of kinds) {
    const own = rowsOf(one, kind);
    const known = new Set([...gone, ...own.map(({ id }) => id)]);
    const left = own.filter(({ id }) => !gone.has(id));
    const added = rowsOf(other, kind).filter(({ id }) => !known.has(id));
    if (added.length > 0 || left.length < own.length)
      whole = withRows(whole, kind, [...left, ...added]);
  }
  const isNews = removed.some((row, at) => row !== one.removed?.[at]);
  return whole === one && !isNews ? one : { ...whole, removed };
}
