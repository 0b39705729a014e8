// Whether the user's server has returned from a backup: then it lacks what it took since, and what is
// lost looks like what somebody deleted.

import { isCutOff, mostRemoved } from "../../core/model/cut-off";
import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import type { Account } from "./account";
import { organizerKinds, type AnsweredSave, type OrganizerCache } from "./organizer-cache";
import { sendChange, type ServerLists } from "./server-requests";

const longestMemory = 24 * 60 * 60_000; // ms for which every server surely knows a change

/**
 * Whether the server is an earlier one than it was, as after a backup. Where an item that was
 * saved here is missing or another one, somebody may have changed it since, or the server doesn't
 * know the save any more. It may also be another user's: what stands here is not sent there before
 * he agrees.
 */
export async function hasReturned(
  lists: ServerLists,
  answered: readonly AnsweredSave[],
  account: Account,
): Promise<boolean> {
  const { cache } = account;
  if (cache.hasReturned || isEmptied(cache, lists)) return true;
  if ([...lists].every(([kind, { items }]) => items === cache[kind])) return false; // as mostly
  if (hasOlderItems(cache, lists)) return true;
  let suspects = newestGone(cache, lists);
  for (const save of doubtfulSaves(cache, answered, lists)) {
    const { operation, updatedAt, answered: time } = save;
    const isKnown = await isStillKnown(save, account);
    const isSuspect = suspects.some(({ id }) => id === operation.id);
    if (!isKnown && (isSuspect || Math.abs(Date.now() - time) < longestMemory)) return true;
    // What is older than a save that it knows was deleted.
    if (isKnown) suspects = suspects.filter((item) => timeOf(item) > Date.parse(updatedAt));
  }
  // A series is planned as one thing, and deleted as one.
  const things = new Set(suspects.map(({ id, series_id }) => series_id || id));
  return things.size > mostRemoved;
}

/**
 * Sends the save again, resting on the version that it made: a server that still knows it gives the
 * answer that it gave before, and any other has no such version and does nothing.
 */
export async function isStillKnown(
  { operation, updatedAt }: AnsweredSave,
  account: Account,
): Promise<boolean> {
  const { item } = await sendChange({ ...operation, baseUpdatedAt: updatedAt }, account);
  return item?.updated_at === updatedAt;
}

export const timeOf = ({ updated_at = "" }: Partial<OrganizerItem>): number =>
  Date.parse(updated_at);

/** The server has an item in an older version than it had before. */
function hasOlderItems(cache: OrganizerCache, lists: ServerLists): boolean {
  return [...lists].some(([kind, { items }]) => {
    const known = new Map(cache[kind].map((item) => [item.id, item]));
    return items.some((item) => timeOf(item) < timeOf(known.get(item.id) ?? {}));
  });
}

/**
 * After a new pairing: nothing is there. The server may have been set up anew, or another user
 * begins with it, and only the one at the computer knows.
 */
function isEmptied(cache: OrganizerCache, lists: ServerLists): boolean {
  return (
    cache.updated === null &&
    lists.size === organizerKinds.length &&
    [...lists.values()].every(({ items }) => items.length === 0)
  );
}

/**
 * What is gone though all that is older stayed. A server that returns from a backup has lost it, or
 * somebody has deleted it.
 */
function newestGone(cache: OrganizerCache, lists: ServerLists): OrganizerItem[] {
  const gone: OrganizerItem[] = [];
  const kept: number[] = [];
  for (const [kind, { items }] of lists) {
    const versions = new Map(items.map(({ id, updated_at }) => [id, updated_at]));
    const waits = changedItems(cache, kind);
    for (const item of cache[kind]) {
      if (!isOwn(item) || waits.has(item.id)) continue;
      if (!versions.has(item.id)) gone.push(item);
      else if (versions.get(item.id) === item.updated_at) kept.push(timeOf(item));
    }
  }
  return isCutOff(gone.map(timeOf), kept) ? gone : [];
}

/**
 * The saves whose items are other ones on the server, or none: it may have forgotten them, or
 * somebody has changed the items since.
 */
function doubtfulSaves(
  cache: OrganizerCache,
  answered: readonly AnsweredSave[],
  lists: ServerLists,
): AnsweredSave[] {
  return answered.filter(({ operation: { kind, id } }) => {
    const [known, there] = [cache[kind], lists.get(kind)?.items ?? cache[kind]].map((items) =>
      items.find((other) => other.id === id),
    );
    const isChanged = known !== undefined && known.updated_at !== there?.updated_at;
    return isChanged && !changedItems(cache, kind).has(id);
  });
}

/** One that the server had, and that nobody else gives. */
export function isOwn({ external, isShared, readOnly, updated_at }: OrganizerItem): boolean {
  return !external && !isShared && !readOnly && updated_at !== undefined;
}

/** What waits to be sent, or for its user's decision. */
export function changedItems(cache: OrganizerCache, kind: OrganizerKind): ReadonlySet<string> {
  const changes = [...cache.pending, ...cache.conflicts].filter((change) => change.kind === kind);
  return new Set(changes.map(({ id }) => id));
}
