// What the server answers, beside what has been changed here since.

import type { OrganizerItem, OrganizerKind } from "../../core/model/organizer";
import { queueChanges } from "./change-queue";
import type { CacheEdit, OrganizerOperation } from "./organizer-cache";
import { withKeptRows } from "./same-rows";
import type { AnsweredChange, ServerList } from "./server-requests";

export function settleChanges(cache: CacheEdit, answered: readonly AnsweredChange[]): void {
  for (const { operation, item, conflict } of answered) {
    const { kind, id, operationId } = operation;
    const isOfItem = (other: OrganizerOperation) => other.kind === kind && other.id === id;
    const latest = cache.pending.findLast(isOfItem);
    if (conflict !== undefined) {
      // The user's version stays until he chooses. Two wait where one is from an earlier pairing.
      const refused = cache.pending.filter(isOfItem).map((own) => ({ ...own, error: conflict }));
      cache.conflicts = [...cache.conflicts, ...refused];
      cache.pending = cache.pending.filter((other) => !isOfItem(other));
    } else if (cache.pending.some((other) => other.operationId === operationId)) {
      cache.pending = cache.pending.filter((other) => other.operationId !== operationId);
      const others = cache[kind].filter((other) => other.id !== id);
      cache[kind] = item ? [...others, item] : others;
    } else if (latest) {
      // The user went on meanwhile: the newer change rests on what the server has now.
      const rebased = { ...latest, baseUpdatedAt: item?.updated_at ?? null };
      cache.pending = cache.pending.map((other) => (other === latest ? rebased : other));
    }
  }
}

/** The items, and among them what waits or is in conflict here as the user has it. */
export function withOwnChanges(
  cache: CacheEdit,
  kind: OrganizerKind,
  items: readonly OrganizerItem[],
): readonly OrganizerItem[] {
  const changes = new Map(
    [...cache.conflicts, ...cache.pending]
      .filter((change) => change.kind === kind)
      .map((change) => [change.id, change]),
  );
  const kept = [...changes.values()].filter(({ action }) => action === "save");
  return [...items.filter(({ id }) => !changes.has(id)), ...kept.map(({ value }) => value)];
}

export function takeOverList(
  cache: CacheEdit,
  kind: OrganizerKind,
  { items, connected }: ServerList,
): void {
  const rows = withOwnChanges(cache, kind, items);
  cache[kind] = withKeptRows(cache[kind], rows, { isOrdered: false });
  if (connected) cache.providerCalendar = connected;
  cache.updated = Date.now();
}

/**
 * Ends a conflict with the server's version, which comes with the next sync, or also with the user's
 * own as a new item.
 */
export function resolveConflict(cache: CacheEdit, operationId: string, choice: unknown): void {
  const conflict = cache.conflicts.find((conflict) => conflict.operationId === operationId);
  if (!conflict || (choice !== "server" && choice !== "copy"))
    throw new Error("Choose how to keep this conflict.");
  const { kind, id, action, value, error } = conflict;
  cache.conflicts = cache.conflicts.filter((other) => other !== conflict);
  cache[kind] = cache[kind].filter((item) => item.id !== id);
  if (choice === "server" || action === "delete") return;
  const { updated_at, ...own } = value;
  const copy: OrganizerItem = { ...own, id: crypto.randomUUID() };
  cache[kind] = [...cache[kind], copy];
  queueChanges(cache, [{ kind, id: copy.id, action, value: copy, error, base: undefined }]);
}
