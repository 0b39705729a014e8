// Reads what the server has, and takes it over. What waits or is in conflict here stays as the user
// has it.

import type { OrganizerKind } from "../../core/model/organizer";
import type { Account } from "./account";
import { compareConflicts } from "./compare-conflicts";
import { hasReturned, isStillKnown } from "./has-returned";
import { holdLostItems } from "./hold-lost-items";
import { organizerKinds, type AnsweredSave } from "./organizer-cache";
import { withKeptRows } from "./same-rows";
import {
  connectedTasks,
  listItems,
  sendChange,
  type ServerList,
  type ServerLists,
} from "./server-requests";
import { settleChanges, type AnsweredChange } from "./settle-changes";
import type { Steps } from "./steps";

type SentBefore = {
  /** The saves that the server took before this run. */
  answered: readonly AnsweredSave[];
  /** Those that it took in this run. */
  taken: readonly AnsweredSave[];
};

export async function takeOverLists(
  account: Account,
  steps: Steps,
  { answered, taken }: SentBefore,
): Promise<void> {
  const lists = new Map<OrganizerKind, ServerList>();
  for (const kind of organizerKinds)
    await steps.attempt(async () => void lists.set(kind, await listItems(kind, account)));
  await steps.attempt(() => leaveOutDeleted(taken, lists, account));
  await steps.attempt(() => takeOver(lists, [...taken, ...answered], account));
  const there = [...lists.values()].flatMap(({ items }) => items);
  await steps.attempt(() => account.leaveLocal(there));
  await steps.attempt(() => refreshConnectedTasks(account));
}

/**
 * Another computer may have sent an item before, and the answer is the one that it got. Where the
 * item isn't listed, somebody has deleted it since. A server that returned from a backup in between
 * doesn't know it any more.
 */
async function leaveOutDeleted(
  taken: readonly AnsweredSave[],
  lists: ServerLists,
  account: Account,
) {
  const deleted = new Set<string>();
  for (const save of taken) {
    const { kind, id } = save.operation;
    const isListed = lists.get(kind)?.items.some((item) => item.id === id) ?? true;
    if (!isListed && (await isStillKnown(save, account))) deleted.add(id);
  }
  if (deleted.size === 0) return;
  await account.mutate((cache) => {
    for (const kind of organizerKinds)
      cache[kind] = cache[kind].filter(({ id }) => !deleted.has(id));
  });
}

/**
 * While a list is missing, nobody knows whether the server is as it was: until then what it lacks
 * stays, too.
 */
async function takeOver(lists: ServerLists, answered: readonly AnsweredSave[], account: Account) {
  const isEarlier = await hasReturned(lists, answered, account);
  const areAllHere = lists.size === organizerKinds.length;
  const sent = await account.mutate((cache) => {
    if (isEarlier) holdLostItems(cache, lists);
    const sent = compareConflicts(cache, lists);
    for (const [kind, { items, connected }] of lists) {
      const own = new Map(
        [...cache.conflicts, ...cache.pending]
          .filter((change) => change.kind === kind)
          .map((change) => [change.id, change]),
      );
      const kept = [...own.values()].filter(({ action }) => action !== "delete");
      const rows = [...items.filter(({ id }) => !own.has(id)), ...kept.map(({ value }) => value)];
      if (!areAllHere) {
        const there = new Set(rows.map(({ id }) => id));
        rows.push(...cache[kind].filter(({ id }) => !there.has(id) && !own.has(id)));
      }
      cache[kind] = withKeptRows(cache[kind], rows, { isOrdered: false });
      if (connected) cache.providerCalendar = connected;
    }
    if (areAllHere) cache.updated = Date.now();
    cache.hasReturned = isEarlier && !areAllHere;
    return sent;
  });
  await account.leaveLocal(sent); // a deletion may be of what was still to be sent from there
  // That may have been this computer, and only the answer was lost. It comes again, and tells.
  const answers: AnsweredChange[] = [];
  for (const { error, cause, ...change } of sent) answers.push(await sendChange(change, account));
  const taken = answers.filter(({ item }) => item);
  if (taken.length > 0) await account.mutate((cache) => settleChanges(cache, taken));
}

async function refreshConnectedTasks(account: Account) {
  const tasks = await connectedTasks(account);
  if (!tasks) return; // an older server
  await account.mutate((cache) => {
    cache.providerTasks = withKeptRows(cache.providerTasks ?? [], tasks);
  });
}
