// A server that returns from a backup has lost what it took since then, and would take it from
// this computer, too: in its lists, what is lost looks like what somebody deleted. So what is
// newer here is held back until the user decides about it.

import { isCutOff } from "../../core/model/cut-off";
import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { sameValue } from "../../core/model/same-value";
import {
  organizerKinds,
  type AnsweredSave,
  type CacheEdit,
  type OrganizerCache,
  type RefusedOperation,
} from "./organizer-cache";
import type { ServerLists } from "./server-requests";
import { wordingOf } from "./wording";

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
  return answered.filter(({ operation: { kind, id } }) => {
    const [known, there] = [cache[kind], lists.get(kind)?.items ?? cache[kind]].map((items) =>
      items.find((other) => other.id === id),
    );
    const isChanged = known !== undefined && known.updated_at !== there?.updated_at;
    return isChanged && !changedItems(cache, kind).has(id);
  });
}

/** What waits to be sent, or for its user's decision. */
function changedItems(cache: OrganizerCache, kind: OrganizerKind): ReadonlySet<string> {
  const changes = [...cache.pending, ...cache.conflicts].filter((change) => change.kind === kind);
  return new Set(changes.map(({ id }) => id));
}

/** One that the server had, and that nobody else gives. */
function isOwn({ external, isShared, readOnly, updated_at }: OrganizerItem): boolean {
  return !external && !isShared && !readOnly && updated_at !== undefined;
}

/**
 * What is gone though all that is older stayed. A server that returns from a backup has lost it, or
 * somebody has deleted it.
 */
export function newestGone(cache: OrganizerCache, lists: ServerLists): OrganizerItem[] {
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
  const { answered = [] } = cache;
  const isTypedHere = (item: OrganizerItem) =>
    answered.some(({ operation, updatedAt }) => {
      return operation.id === item.id && updatedAt === item.updated_at;
    });
  for (const [kind, { items }] of lists) {
    const server = new Map(items.map((item) => [item.id, item]));
    const isLost = (item: OrganizerItem) => {
      const there = server.get(item.id);
      return !there || timeOf(there) < timeOf(item);
    };
    const waits = changedItems(cache, kind);
    const lost = cache[kind].filter((item) => {
      const isOther = server.get(item.id)?.updated_at !== item.updated_at;
      return isOwn(item) && isOther && !waits.has(item.id) && (isLost(item) || isTypedHere(item));
    });
    // What the server refused only because it has lost the version before it.
    const conflicts = cache.conflicts.map((conflict) => {
      const { action, baseUpdatedAt, cause, id, value } = conflict;
      const isMeant = conflict.kind === kind && action === "save" && cause === "changed";
      const base = { id, updated_at: baseUpdatedAt ?? undefined };
      const hasLost = baseUpdatedAt !== null && isLost(base);
      return isMeant && hasLost ? heldItem(kind, { ...value, ...base }, server.get(id)) : conflict;
    });
    const held = lost.map((item) => heldItem(kind, item, server.get(item.id)));
    cache.conflicts = [...conflicts, ...held];
    cache.answered = cache.answered?.filter(({ operation, updatedAt }) => {
      const { updated_at } = server.get(operation.id) ?? {};
      return operation.kind !== kind || (updated_at !== undefined && updated_at >= updatedAt);
    });
  }
}

function heldItem(
  kind: OrganizerKind,
  item: OrganizerItem,
  there: OrganizerItem | undefined,
): RefusedOperation {
  const updated_at = there?.updated_at;
  const isEdited = there !== undefined && timeOf(there) > timeOf(item);
  return {
    operationId: crypto.randomUUID(),
    kind,
    id: item.id,
    action: "save",
    baseUpdatedAt: updated_at ?? null,
    value: { ...item, updated_at },
    cause: isEdited ? "changed" : "held",
    error: isEdited ? edited : there ? older : missing,
  };
}

/**
 * Whoever decides has to know what the server has of the item by now. Gives what was held back
 * until somebody else has sent it.
 */
export function compareConflicts(cache: CacheEdit, lists: ServerLists): RefusedOperation[] {
  if (cache.conflicts.length === 0) return [];
  const server = new Map(
    [...lists].map(([kind, { items }]) => [kind, new Map(items.map((item) => [item.id, item]))]),
  );
  const decided = new Set<RefusedOperation>();
  const compared = cache.conflicts.map((conflict) => {
    const items = server.get(conflict.kind);
    if (!items) return conflict;
    const there = items.get(conflict.id);
    if (isAsMeant(conflict, there)) decided.add(conflict);
    return withVersionOf(there, conflict);
  });
  if (decided.size > 0 || !sameValue(compared, cache.conflicts))
    cache.conflicts = compared.filter((_, at) => !decided.has(cache.conflicts[at]!));
  return [...decided].filter(({ cause }) => cause === "held");
}

function isAsMeant({ action, kind, value }: RefusedOperation, there: OrganizerItem | undefined) {
  if (action === "delete") return !there;
  return there !== undefined && wordingOf(kind, there) === wordingOf(kind, value);
}

function withVersionOf(
  there: OrganizerItem | undefined,
  conflict: RefusedOperation,
): RefusedOperation {
  const { action, baseUpdatedAt, cause, value } = conflict;
  if (action === "delete" || there?.updated_at === value.updated_at) return conflict;
  const current = { ...conflict, value: { ...value, updated_at: there?.updated_at } };
  // What was held back would be refused by now.
  const isEdited = there && !(timeOf(there) <= Date.parse(baseUpdatedAt ?? ""));
  if (cause === "held" && isEdited) return { ...current, cause: "changed", error: edited };
  if (there) return current;
  const { unanswered, ...item } = current;
  return { ...item, operationId: crypto.randomUUID(), baseUpdatedAt: null }; // a new one from now on
}
