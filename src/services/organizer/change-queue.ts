// The changes that wait to be sent: at most one for each item, which rests on the version of
// the server that the item's first waiting change began with.

import type { CacheEdit, OrganizerOperation } from "./organizer-cache";

type ItemChange = Pick<OrganizerOperation, "kind" | "id" | "action" | "value" | "error"> & {
  /** The server's version that it rests on, unless an earlier change waits already. */
  base: string | undefined;
};

const nameOf = ({ kind, id }: Pick<OrganizerOperation, "kind" | "id">) => `${kind} ${id}`;

export function queueChanges(cache: CacheEdit, changes: readonly ItemChange[]): void {
  const changed = new Set(changes.map(nameOf));
  const earlier = new Map<string, OrganizerOperation>();
  const others = cache.pending.filter((operation) => {
    const name = nameOf(operation);
    if (changed.has(name)) earlier.set(name, operation);
    return !changed.has(name);
  });
  const added = changes.map(({ base = null, ...change }): OrganizerOperation => {
    const before = earlier.get(nameOf(change));
    const baseUpdatedAt = before ? before.baseUpdatedAt : base;
    return { operationId: crypto.randomUUID(), ...change, baseUpdatedAt };
  });
  cache.pending = [...others, ...added];
}
