// What waits for its user's decision, beside what the server has by now.

import type { OrganizerItem } from "../../core/model/organizer";
import { sameValue } from "../../core/model/same-value";
import { timeOf } from "./has-returned";
import type { CacheEdit, RefusedOperation } from "./organizer-cache";
import type { ServerLists } from "./server-requests";
import { wordingOf } from "./wording";

export const edited = "This was changed on another device.";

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
