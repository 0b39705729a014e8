// Brings the current account and the server together, one run after the other. Each sends what was
// changed here, and letters; a whole run then reads what changed there. What it comes to stands in
// the account's status.

import type { OrganizerSync as SyncOutcome } from "../../core/model/organizer";
import { syncRoute } from "../../workspace/connection/network-route";
import type { Account } from "./account";
import type { AccountStore, OrganizerConnection } from "./account-store";
import { mostOutboxEntries, organizerKinds, type MailDraft } from "./organizer-cache";
import { withKeptRows } from "./same-rows";
import {
  connectedTasks,
  listItems,
  sendChange,
  sendLetter,
  type AnsweredChange,
} from "./server-requests";
import { settleChanges, takeOverList } from "./settle-changes";
import { Steps } from "./steps";

const longestUnsettled = 1_000; // ms

type Run = { account: Account; isWhole: boolean; outcome: Promise<SyncOutcome> };

export class OrganizerSync {
  readonly #store: AccountStore;
  readonly #connection: OrganizerConnection;
  #running: Run | undefined;
  /** The end of the latest letters. Never fails. */
  #lastLetters: Promise<void> = Promise.resolve();

  constructor(store: AccountStore, connection: OrganizerConnection) {
    this.#store = store;
    this.#connection = connection;
  }

  /** A whole run. Who asks while one for the same account is under way shares it. */
  sync(): Promise<SyncOutcome> {
    return this.#run(true);
  }

  /** Sends all that is here by now, and reads no lists: with many contacts, they are large. */
  async send(): Promise<SyncOutcome> {
    // Letters rest on no list, and don't wait for those of the run under way. The next one tells.
    if (this.#running) await this.#sendLetters(this.#running.account).catch(() => {});
    return this.#run(false);
  }

  async ended(): Promise<void> {
    await this.#running?.outcome.catch(() => {}); // whoever started it hears of its failure
    await this.#lastLetters;
  }

  async #run(isWhole: boolean): Promise<SyncOutcome> {
    const account = await this.#store.account();
    while (this.#running) {
      const { account: other, outcome, isWhole: readsLists } = this.#running;
      if (isWhole && readsLists && this.#store.isCurrent(other.context)) return outcome;
      await this.ended();
      account.assertConnected();
    }
    const run = { account, isWhole, outcome: this.#meet(account, isWhole) };
    this.#running = run;
    return run.outcome.finally(() => (this.#running = undefined));
  }

  async #meet(account: Account, isWhole: boolean): Promise<SyncOutcome> {
    if (account.isLocal) return { local: true };
    const route = syncRoute(this.#connection.settings, this.#connection.interfaces());
    if (!route.allowed) {
      account.status = route.reason;
      return { paused: true };
    }
    const steps = new Steps();
    try {
      await sendChanges(account, steps);
      await this.#sendLetters(account, steps);
      if (isWhole) await readLists(account, steps);
      steps.end();
      account.assertConnected();
      if (isWhole) account.status = "Up to date.";
      return { synced: true };
    } catch (error) {
      account.status = (error as Error).message;
      throw error;
    }
  }

  /** One after the other, whoever asks for it. */
  #sendLetters(account: Account, steps = new Steps()): Promise<void> {
    const sent = this.#lastLetters.then(async () => {
      for (const draft of account.cache.mail.drafts)
        if (draft.queued) await steps.attempt(() => handOver(draft, account));
    });
    this.#lastLetters = sent.catch(() => {});
    return sent;
  }
}

/** Each write of a full cache takes longer than a request, so answers are settled together. */
async function sendChanges(account: Account, steps: Steps): Promise<void> {
  let answered: AnsweredChange[] = [];
  let lastSettled = performance.now();
  const settle = async () => {
    const changes = answered;
    answered = [];
    if (changes.length > 0) await account.mutate((cache) => settleChanges(cache, changes));
    lastSettled = performance.now();
  };
  try {
    for (const operation of account.cache.pending) {
      await steps.attempt(async () => void answered.push(await sendChange(operation, account)));
      if (performance.now() - lastSettled > longestUnsettled) await settle();
    }
  } finally {
    await settle();
  }
}

/** A letter that the server refuses can be edited again. */
async function handOver(draft: MailDraft, account: Account): Promise<void> {
  const { entry, refusal } = await sendLetter(draft, account);
  await account.mutate(({ mail }) => {
    if (entry) {
      mail.drafts = mail.drafts.filter(({ id }) => id !== draft.id);
      const others = mail.outbox.filter(({ id }) => id !== entry.id);
      mail.outbox = [entry, ...others].slice(0, mostOutboxEntries);
    } else
      mail.drafts = mail.drafts.map((other) =>
        other.id === draft.id ? { ...other, queued: false, error: refusal } : other,
      );
  });
}

async function readLists(account: Account, steps: Steps): Promise<void> {
  for (const kind of organizerKinds)
    await steps.attempt(async () => {
      const list = await listItems(kind, account);
      await account.mutate((cache) => takeOverList(cache, kind, list));
    });
  await steps.attempt(async () => {
    const tasks = await connectedTasks(account);
    if (!tasks) return; // an older server
    await account.mutate((cache) => {
      cache.providerTasks = withKeptRows(cache.providerTasks ?? [], tasks);
    });
  });
}
