// This computer's own organizer is a file of the workspace, and sync may bring another computer's
// in its place. Where both were changed, they are merged row by row. No row in it ever changes: who
// edits one takes it out, and puts another in. So an id always stands for the same words, also on
// the server that they are sent to, and where two people have edited a row, both versions stay.

import { sha256 } from "../../core/files/sha256";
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
  let whole = one;
  for (const kind of kinds) {
    const words = new Map(removed.map((row) => [row.id, row.words]));
    const news = (rows: readonly Row[]) =>
      withIdsForWords(kind, rows, words).filter(({ id }) => !words.has(id));
    const own = rowsOf(one, kind);
    const left = news(own);
    for (const row of left) words.set(row.id, wordingOf(kind, row));
    const added = news(rowsOf(other, kind));
    if (added.length > 0 || !areSame(left, own)) whole = withRows(whole, kind, [...left, ...added]);
  }
  const isNews = removed.some((row, at) => row !== one.removed?.[at]);
  return whole === one && !isNews ? one : { ...whole, removed };
}

/** The file as another computer left it, with ids that stand for the same words as before. */
export function withKnownWords(
  cache: OrganizerCache,
  removed: readonly RemovedRow[] = [],
): OrganizerCache {
  const words = new Map(removed.map((row) => [row.id, row.words]));
  let whole = cache;
  for (const kind of kinds) {
    const rows = withIdsForWords(kind, rowsOf(cache, kind), words);
    if (!areSame(rows, rowsOf(cache, kind))) whole = withRows(whole, kind, rows);
  }
  if (whole === cache) return cache;
  // Whatever else came back with the file, as from an earlier version of it, is there again.
  const there = new Set(kinds.flatMap((kind) => rowsOf(whole, kind).map(({ id }) => id)));
  return { ...whole, removed: joined(cache.removed, removed).filter(({ id }) => !there.has(id)) };
}

/**
 * Earlier versions of this application, which may run on another computer, edit rows in place. What
 * they wrote is a row of its own, unless that one is known already.
 */
function withIdsForWords(
  kind: RowKind,
  rows: readonly Row[],
  words: ReadonlyMap<string, string>,
): readonly Row[] {
  const ids = new Set(rows.map(({ id }) => id));
  return rows.flatMap((row) => {
    if (!words.has(row.id) || words.get(row.id) === wordingOf(kind, row)) return [row];
    const edited = renamed(row);
    return ids.has(edited.id) || words.has(edited.id) ? [] : [edited];
  });
}

const areSame = (some: readonly Row[], others: readonly Row[]) =>
  some.length === others.length && some.every((row, at) => row === others[at]);

/** The same id on each computer that merges the two. */
function renamed(row: Row): Row {
  return { ...row, id: sha256(JSON.stringify(row)).slice(0, 32) };
}
