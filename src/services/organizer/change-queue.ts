// The changes that wait to be sent: at most one for each item, which rests on the version of
// the server that the item's first waiting change began with.

import type { CacheEdit, OrganizerOperation } from "./organizer-cache";

type ItemChange = Pick<OrganizerOperation, "kind" | "id" | "action" | "value" | "error"> & {
  /** The server's version that it rests on, unless an earlier change waits already. */
  base: string | undefined;
};

const nameOf = ({ kind, id }: Pick<OrganizerOperation, "kind" | "id">) => `${kind} ${id}`;

export function queueChanges(cache: CacheEdit, changes: readonly ItemChange[]): void {
  // Of two that wait since earlier pairings, the last one is what the user sees, and has changed.
  const latest = new Map(cache.pending.map((operation) => [nameOf(operation), operation]));
  const replaced = new Set(changes.map((change) => latest.get(nameOf(change))));
  const added = changes.map(({ base = null, ...change }): OrganizerOperation => {
    const before = latest.get(nameOf(change));
    const baseUpdatedAt = before ? before.baseUpdatedAt : base;
    return { operationId: crypto.randomUUID(), ...change, baseUpdatedAt };
  });
  cache.pending = [...cache.pending.filter((operation) => !replaced.has(operation)), ...added];
}
