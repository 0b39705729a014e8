import { queueChanges } from "./change-queue";
import { organizerKinds, type CacheEdit, type RefusedOperation } from "./organizer-cache";
import { sendHeldChanges } from "./unsent-work";

/**
 * Ends conflicts as the user chose: with the server's version, which comes with the next sync, or
 * also with his own as a new item. What was only held back can be sent as it is. Gives the items.
 */
export function resolveConflicts(
  cache: CacheEdit,
  operationIds: readonly string[],
  choice: unknown,
): readonly RefusedOperation[] {
  const ids = new Set(operationIds);
  const chosen = cache.conflicts.filter(({ operationId }) => ids.has(operationId));
  const canSend = chosen.every(({ cause }) => cause === "held");
  const isChoice = choice === "server" || choice === "copy" || (choice === "send" && canSend);
  if (chosen.length === 0 || !isChoice) throw new Error("Choose how to keep this conflict.");
  if (choice === "send") {
    sendHeldChanges(cache, chosen);
    return chosen;
  }
  cache.conflicts = cache.conflicts.filter(({ operationId }) => !ids.has(operationId));
  for (const kind of organizerKinds) {
    const own = chosen.filter((conflict) => conflict.kind === kind);
    const given = new Set(own.map(({ id }) => id));
    cache[kind] = cache[kind].filter(({ id }) => !given.has(id));
    if (choice === "server") continue;
    const copies = own
      .filter(({ action }) => action === "save")
      .map(({ value: { updated_at, ...item }, error }) => {
        const copy = { ...item, id: crypto.randomUUID() };
        return { kind, id: copy.id, action: "save", value: copy, error, base: undefined } as const;
      });
    cache[kind] = [...cache[kind], ...copies.map(({ value }) => value)];
    queueChanges(cache, copies);
  }
  return chosen;
}
