import type { CacheEdit } from "./organizer-cache";
import { queueChanges } from "./change-queue";
import { sendHeldChange } from "./unsent-work";

/**
 * Ends a conflict as the user chose: with the server's version, which comes with the next sync,
 * or also with his own as a new item. What was only held back can be sent as it is.
 */
export function resolveConflict(cache: CacheEdit, operationId: string, choice: unknown): true {
  const conflict = cache.conflicts.find((other) => other.operationId === operationId);
  const isChoice =
    choice === "server" || choice === "copy" || (choice === "send" && conflict?.isHeld);
  if (!conflict || !isChoice) throw new Error("Choose how to keep this conflict.");
  if (choice === "send") {
    sendHeldChange(cache, conflict);
    return true;
  }
  const { kind, action, value, error } = conflict;
  cache.conflicts = cache.conflicts.filter((other) => other !== conflict);
  cache[kind] = cache[kind].filter(({ id }) => id !== conflict.id);
  if (choice === "server" || action === "delete") return true;

  const { updated_at, ...own } = value;
  const copy = { ...own, id: crypto.randomUUID() };
  cache[kind] = [...cache[kind], copy];
  queueChanges(cache, [{ kind, id: copy.id, action, value: copy, error, base: undefined }]);
  return true;
}
