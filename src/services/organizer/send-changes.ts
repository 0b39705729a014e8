// Sends the changes that wait. One that the server refuses comes back to the user with the server's
// words, and those after it are sent all the same.

import type { Account } from "./account";
import { leavingChange } from "./change-queue";
import { sendChange } from "./server-requests";
import { settleChanges, type AnsweredChange } from "./settle-changes";
import type { Steps } from "./steps";

const longestUnsettled = 1_000; // ms

/**
 * Each write of a full cache takes longer than a request, so answers are settled together.
 * One that is lost before that comes again: the server knows a change that is sent twice. Gives all
 * answers.
 */
export async function sendChanges(account: Account, steps: Steps): Promise<AnsweredChange[]> {
  const settled: AnsweredChange[] = [];
  let answered: AnsweredChange[] = [];
  let lastSettled = performance.now();
  const settle = async () => {
    const changes = answered;
    answered = [];
    settled.push(...changes);
    try {
      await account.leaveLocal(takenOf(changes));
    } finally {
      if (changes.length > 0) await account.mutate((cache) => settleChanges(cache, changes));
    }
    lastSettled = performance.now();
  };
  try {
    for (const operation of account.cache.pending) {
      await steps.attempt(async () => {
        // The user may have changed the item again since, or be about to.
        const latest = () => account.unchanged(async () => leavingChange(account.cache, operation));
        let change = await latest();
        if (change?.unanswered) {
          answered.push(await sendChange(change.unanswered, account));
          await settle();
          change = await latest();
        }
        if (change) answered.push(await sendChange(change, account));
      });
      if (performance.now() - lastSettled > longestUnsettled) await settle();
    }
  } finally {
    await settle();
  }
  return settled;
}

/** The items that the server took. */
const takenOf = (changes: readonly AnsweredChange[]) =>
  changes.filter(({ refusal }) => !refusal).map(({ operation }) => operation);
