// What a server that returned from a backup has lost is newer here. It is held back until the user
// decides about it.

import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { edited } from "./compare-conflicts";
import { changedItems, isOwn, timeOf } from "./has-returned";
import type { CacheEdit, RefusedOperation } from "./organizer-cache";
import type { ServerLists } from "./server-requests";

const missing = "Your server doesn’t have this. Send it if it is still right.";
const older = "Your server has an earlier version of this. Send yours if it is still right.";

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
      const there = server.get(operation.id);
      return operation.kind !== kind || timeOf(there ?? {}) >= Date.parse(updatedAt);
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
