// A server that returns from a backup has lost what it took since then, and would take it from
// this computer, too: in its lists, what is lost looks like what somebody deleted. So what is
// newer here is held back until the user decides about it.

import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { sameValue } from "../../core/model/same-value";
import {
  organizerKinds,
  type AnsweredSave,
  type CacheEdit,
  type OrganizerCache,
  type RefusedOperation,
} from "./organizer-cache";
import { wordingOf } from "./wording";

type ServerLists = ReadonlyMap<OrganizerKind, { items: readonly OrganizerItem[] }>;

const longestMemory = 24 * 60 * 60_000; // ms for which every server surely knows a change

const missing = "Your server doesn’t have this. Send it if it is still right.";
const older = "Your server has an earlier version of this. Send yours if it is still right.";

const edited = "This was changed on another device.";

const timeOf = ({ updated_at = "" }: Partial<OrganizerItem>) => Date.parse(updated_at);

/** The server has an item in an older version than it had before. */
export function hasOlderItems(cache: OrganizerCache, lists: ServerLists): boolean {
  return [...lists].some(([kind, { items }]) => {
    const known = new Map(cache[kind].map((item) => [item.id, item]));
    return items.some((item) => timeOf(item) < timeOf(known.get(item.id) ?? {}));
  });
}

/**
 * The saves whose items are other ones on the server, or none: it may have forgotten them, or
 * somebody has changed the items since.
 */
export function doubtfulSaves(
  cache: OrganizerCache,
  answered: readonly AnsweredSave[],
  lists: ServerLists,
): AnsweredSave[] {
  return answered.filter(({ operation: { kind, id }, answered }) => {
    const isIt = (other: { id: string }) => other.id === id;
    const waits = [...cache.pending, ...cache.conflicts].some(
      (change) => change.kind === kind && isIt(change),
    );
    const [known, there] = [cache[kind], lists.get(kind)?.items ?? cache[kind]].map((items) =>
      items.find(isIt),
    );
    const isChanged = known !== undefined && known.updated_at !== there?.updated_at;
    return isChanged && !waits && Date.now() - answered < longestMemory;
  });
}

/**
 * All that is newer than some moment is gone, and what is older is there: nobody deletes like that.
 * A single item may have been deleted.
 */
export function isCutOff(cache: OrganizerCache, lists: ServerLists): boolean {
  const gone: number[] = [];
  const kept: number[] = [];
  for (const [kind, { items }] of lists) {
    const there = new Map(items.map((item) => [item.id, item]));
    const waits = new Set(
      [...cache.pending, ...cache.conflicts].flatMap((change) =>
        change.kind === kind ? change.id : [],
      ),
    );
    for (const item of cache[kind]) {
      const { id, updated_at } = item;
      if (!updated_at || item.readOnly || item.isShared || item.external || waits.has(id)) continue;
      if (!there.has(id)) gone.push(timeOf(item));
      else if (there.get(id)!.updated_at === updated_at) kept.push(timeOf(item));
    }
  }
  return gone.length > 1 && Math.min(...gone) > Math.max(...kept);
}

/**
 * After a new pairing: nothing is there. The server may have been set up anew, or another user
 * begins with it, and only the one at the computer knows.
 */
export function isEmptied(cache: OrganizerCache, lists: ServerLists): boolean {
  return (
    cache.updated === null &&
    lists.size === organizerKinds.length &&
    [...lists.values()].every(({ items }) => items.length === 0)
  );
}

/**
 * Holds back all that the server had and has no more, or only in an older version. What was typed
 * here and edited there since, without it, is a conflict like any other.
 */
export function holdLostItems(cache: CacheEdit, lists: ServerLists): void {
  const { answered = [], conflicts, pending } = cache;
  const isChanged = (kind: OrganizerKind, id: string) =>
    [...pending, ...conflicts].some((change) => change.kind === kind && change.id === id);
  const isTypedHere = (item: OrganizerItem) =>
    answered.some(({ operation, updatedAt }) => {
      return operation.id === item.id && updatedAt === item.updated_at;
    });
  const refused = (
    kind: OrganizerKind,
    value: OrganizerItem,
    there: OrganizerItem | undefined,
  ): RefusedOperation => {
    const { updated_at, ...own } = value;
    const isEdited = there !== undefined && timeOf(there) > timeOf(value);
    return {
      operationId: crypto.randomUUID(),
      kind,
      id: value.id,
      action: "save",
      baseUpdatedAt: there?.updated_at ?? null,
      value: there ? { ...own, updated_at: there.updated_at } : own,
      error: isEdited ? edited : there ? older : missing,
      isHeld: !isEdited,
    };
  };
  for (const [kind, { items }] of lists) {
    const server = new Map(items.map((item) => [item.id, item]));
    for (const item of cache[kind]) {
      const there = server.get(item.id);
      const isOwn = !item.readOnly && !item.isShared && !item.external && item.updated_at;
      if (!isOwn || there?.updated_at === item.updated_at || isChanged(kind, item.id)) continue;
      const isLost = !there || timeOf(there) < timeOf(item);
      if (isLost || isTypedHere(item))
        cache.conflicts = [...cache.conflicts, refused(kind, item, there)];
    }
    // What the server refused only because it has lost the version before it.
    cache.conflicts = cache.conflicts.map((conflict) => {
      const { action, baseUpdatedAt, id, isHeld, isRefused, value } = conflict;
      const there = server.get(id);
      const isMeant = conflict.kind === kind && action === "save" && !isHeld && !isRefused;
      const base = { id, updated_at: baseUpdatedAt ?? undefined };
      const isLost = baseUpdatedAt !== null && (!there || timeOf(there) < timeOf(base));
      return isMeant && isLost ? refused(kind, { ...value, ...base }, there) : conflict;
    });
    cache.answered = cache.answered?.filter(({ operation, updatedAt }) => {
      const { updated_at } = server.get(operation.id) ?? {};
      return operation.kind !== kind || (updated_at !== undefined && updated_at >= updatedAt);
    });
  }
}

/**
 * Where the server has the same by now, as from another computer, there is nothing to decide. And
 * who decides has to know whether it still has a version of its own.
 */
export function compareConflicts(cache: CacheEdit, lists: ServerLists): void {
  const taken: AnsweredSave[] = [];
  const compared = cache.conflicts.flatMap((conflict) => {
    const { kind, id, action, value, isHeld } = conflict;
    const list = lists.get(kind);
    if (!list || action === "delete") return [conflict];
    const there = list.items.find((item) => item.id === id);
    if (there && wordingOf(kind, there) === wordingOf(kind, value)) {
      // Its answer was lost. A server that returns from a backup has lost the save, too.
      const { error, isHeld: _, isRefused, isGone, unanswered, ...operation } = conflict;
      if (there.updated_at)
        taken.push({ operation, updatedAt: there.updated_at, answered: Date.now() });
      return [];
    }
    const isGone = !there && !isHeld;
    return [isGone === !!conflict.isGone ? conflict : { ...conflict, isGone }];
  });
  if (!sameValue(compared, cache.conflicts)) cache.conflicts = compared;
  if (taken.length > 0) cache.answered = [...taken, ...(cache.answered ?? [])].slice(0, 20);
}
