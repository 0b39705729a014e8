// Brings the loaded account and the server together, one run after the other. Each sends what was
// changed here, and letters; a whole run then reads what changed there. What a run comes to stands
// in the account's status.

import { upToDate, type OrganizerSync as SyncOutcome } from "../../core/model/organizer";
import { syncRoute } from "../../workspace/connection/network-route";
import type { Account } from "./account";
import type { AccountStore, OrganizerConnection } from "./account-store";
import { followLocalEdits, isFirstSave, takeLocalItems } from "./local-items";
import {
  mostOutboxEntries,
  organizerKinds,
  type CacheEdit,
  type MailDraft,
} from "./organizer-cache";
import { sendChanges } from "./send-changes";
import { sendLetter } from "./server-requests";
import { answeredSaves, type AnsweredChange } from "./settle-changes";
import { Steps } from "./steps";
import { takeOverLists } from "./take-over";

type Run = { account: Account; isWhole: boolean; outcome: Promise<SyncOutcome> };

export class OrganizerSync {
  readonly #store: AccountStore;
  readonly #connection: OrganizerConnection;
  #running: Run | undefined;
  /** The end of the latest letters. Never fails. */
  #lastLetters: Promise<void> = Promise.resolve();
  #isLetterLeaving = false;

  constructor(store: AccountStore, connection: OrganizerConnection) {
    this.#store = store;
    this.#connection = connection;
  }

  /** The server has begun to take a letter. A large one needs its time. */
  get isLetterLeaving(): boolean {
    return this.#isLetterLeaving;
  }

  /** A whole run. Who asks while one for the same account is under way shares it. */
  sync(): Promise<SyncOutcome> {
    return this.#run({ isWhole: true });
  }

  /** With all that is here by now: the run under way may have begun without it. */
  async next(): Promise<SyncOutcome> {
    await this.ended();
    return this.sync();
  }

  /** Sends all that is here by now, and reads no lists: with many contacts, they are large. */
  async send(): Promise<SyncOutcome> {
    // Letters rest on no list, and don't wait for those of the run under way. The next one tells.
    if (this.#running) await this.#sendLetters(this.#running.account).catch(() => {});
    await this.ended();
    return this.#run({ isWhole: false });
  }

  async ended(): Promise<void> {
    await this.#running?.outcome.catch(() => {}); // whoever started it hears of its failure
    await this.#lastLetters;
  }

  /**
   * Brings what only this computer's own organizer has to the server. From now on it is the
   * account's. Until the server has it, it also stays where it was: at no moment does all hang on
   * one computer.
   */
  async sendLocalItems(kinds = organizerKinds): Promise<SyncOutcome> {
    const account = await this.#store.account();
    const take = (cache: CacheEdit) => {
      const { beside } = account;
      for (const kind of kinds) takeLocalItems(cache, kind, beside[kind]);
    };
    if (!account.isLocal) await account.local.unchanged(() => account.mutate(take));
    return this.next();
  }

  async #run({ isWhole }: Pick<Run, "isWhole">): Promise<SyncOutcome> {
    const account = await this.#store.account();
    const isShared = (run: Run) => run.account === account && (run.isWhole || !isWhole);
    while (this.#running && !isShared(this.#running)) {
      await this.ended();
      account.assertOpen();
    }
    if (!this.#running) {
      const running = { account, isWhole, outcome: this.#meet(account, isWhole) };
      this.#running = running;
      const end = () => {
        if (this.#running === running) this.#running = undefined;
      };
      running.outcome.then(end, end);
    }
    return this.#running.outcome;
  }

  async #meet(account: Account, isWhole: boolean): Promise<SyncOutcome> {
    if (account.isLocal || account.hasEnded) return { local: true };
    const route = syncRoute(this.#connection.settings, this.#connection.interfaces());
    if (!route.allowed) {
      account.status = route.reason;
      return { paused: true };
    }
    try {
      // After a failure, only the lists tell where things stand.
      const hasFollowed = await this.#exchange(account, isWhole || account.status !== upToDate);
      if (hasFollowed) await this.#exchange(account, false);
      account.assertOpen();
      account.status = upToDate;
      return { synced: true };
    } catch (error) {
      account.status = (error as Error).message;
      throw error;
    }
  }

  /** Tells whether the account has followed what was done in the folder: that is still to be sent. */
  async #exchange(account: Account, readsLists: boolean): Promise<boolean | undefined> {
    const steps = new Steps();
    const { answered = [] } = account.cache;
    if (readsLists)
      await this.#store.bringEarlierWork(account).catch((error: unknown) => {
        account.assertOpen();
        steps.failed(error);
      });
    const changes = await sendChanges(account, steps);
    await this.#sendLetters(account, steps);
    let hasFollowed: boolean | undefined;
    if (readsLists || changes.some(raisesQuestion)) {
      await takeOverLists(account, steps, { answered, taken: answeredSaves(changes) });
      hasFollowed = await steps.attempt(() => this.#followLocalEdits(account));
    }
    steps.end();
    return hasFollowed;
  }

  /** Somebody here may have edited or deleted a row while another computer sent it. */
  #followLocalEdits(account: Account): Promise<boolean> {
    return account.local.unchanged(() =>
      account.mutate((cache) => {
        const { beside, local } = account;
        return followLocalEdits(cache, { beside, local: local.cache });
      }),
    );
  }

  /** One after the other, whoever asks for it. */
  #sendLetters(account: Account, steps = new Steps()): Promise<void> {
    const sent = this.#lastLetters.then(async () => {
      for (const draft of account.cache.mail.drafts)
        if (draft.queued) await steps.attempt(() => this.#sendLetter(draft, account));
    });
    this.#lastLetters = sent.catch(() => {});
    return sent;
  }

  async #sendLetter(draft: MailDraft, account: Account) {
    const onSent = () => (this.#isLetterLeaving = true);
    const { entry, refusal } = await sendLetter(draft, account, { onSent }).finally(
      () => (this.#isLetterLeaving = false),
    );
    await account.mutate(({ mail }) => {
      if (entry) {
        mail.drafts = mail.drafts.filter(({ id }) => id !== draft.id);
        const others = mail.outbox.filter(({ id }) => id !== entry.id);
        mail.outbox = [entry, ...others].slice(0, mostOutboxEntries);
      } else
        mail.drafts = mail.drafts.map((other) =>
          other.id === draft.id ? { ...other, queued: false, error: refusal, isNews: true } : other,
        );
    });
  }
}

/**
 * Only the lists tell what the server has in place of a change that it refused, and whether an item
 * is still there that another computer may have sent before.
 */
function raisesQuestion({ operation, refusal }: AnsweredChange): boolean {
  return refusal !== undefined || isFirstSave(operation);
}
