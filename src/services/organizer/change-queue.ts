// The changes that wait to be sent: at most one for each item, which rests on the version of
// the server that the item's first waiting change began with.

import type { CacheEdit, OrganizerCache, OrganizerOperation } from "./organizer-cache";

type ItemChange = Pick<OrganizerOperation, "kind" | "id" | "action" | "value" | "error"> & {
  /** The server's version that it rests on, unless an earlier change waits already. */
  base: string | null | undefined;
};

type ItemName = Pick<OrganizerOperation, "kind" | "id">;

const nameOf = ({ kind, id }: ItemName) => `${kind} ${id}`;

/** Made since the application started, and never sent. Of all others, the server may know. */
const neverSent = new WeakSet<OrganizerOperation>();

export function queueChanges(cache: CacheEdit, changes: readonly ItemChange[]): void {
  const changed = new Set(changes.map(nameOf));
  const earlier = new Map<string, OrganizerOperation>();
  const others = cache.pending.filter((operation) => {
    const name = nameOf(operation);
    if (changed.has(name)) earlier.set(name, operation);
    return !changed.has(name);
  });
  const added = changes.map((change) => operationFor(change, earlier.get(nameOf(change))));
  cache.pending = [...others, ...added];
}

function operationFor(
  { base, ...change }: ItemChange,
  earlier: OrganizerOperation | undefined,
): OrganizerOperation {
  // A change leaves only after the one before it was answered.
  const unanswered =
    earlier?.unanswered ?? (earlier && neverSent.has(earlier) ? undefined : earlier);
  const operation: OrganizerOperation = {
    operationId: crypto.randomUUID(),
    ...change,
    baseUpdatedAt: earlier ? earlier.baseUpdatedAt : (base ?? null),
    ...(unanswered && { unanswered }),
  };
  neverSent.add(operation);
  return operation;
}

/** The server has answered the change before this one. */
export function rebasedChange(
  { unanswered, ...operation }: OrganizerOperation,
  baseUpdatedAt: string | null,
): OrganizerOperation {
  const rebased = { ...operation, baseUpdatedAt };
  neverSent.add(rebased);
  return rebased;
}

/**
 * The item's waiting change, to be sent: from now on the server may know it. Nothing may change
 * the cache meanwhile, or the next change would rest on one that it takes for unsent.
 */
export function leavingChange(
  cache: OrganizerCache,
  name: ItemName,
): OrganizerOperation | undefined {
  const change = waitingChange(cache, name);
  if (change) neverSent.delete(change);
  return change;
}

export function waitingChange(
  { pending }: Pick<OrganizerCache, "pending">,
  { kind, id }: ItemName,
): OrganizerOperation | undefined {
  return pending.find((operation) => operation.kind === kind && operation.id === id);
}
