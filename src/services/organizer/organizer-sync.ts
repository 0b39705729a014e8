// Brings the loaded account and the server together: sends what was changed here, reads what
// changed there, and hands over letters. One change or letter that the server refuses holds
// up nothing else. It comes back to the user with the server's words, and the run goes on.

import type {
  OrganizerItem,
  OrganizerKind,
  OrganizerSync as SyncOutcome,
} from "../../core/model/organizer";
import { syncRoute } from "../../workspace/connection/network-route";
import type { LibraryRefusal } from "../transport/media-json";
import type { Account } from "./account";
import type { AccountStore, OrganizerConnection } from "./account-store";
import { leavingChange } from "./change-queue";
import { compareConflicts } from "./compare-conflicts";
import { hasReturned } from "./has-returned";
import { holdLostItems } from "./hold-lost-items";
import { followLocalEdits, takeLocalItems } from "./local-items";
import {
  mostOutboxEntries,
  organizerKinds,
  type AnsweredSave,
  type CacheEdit,
  type MailDraft,
} from "./organizer-cache";
import { withKeptRows } from "./same-rows";
import {
  connectedTasks,
  listItems,
  sendChange,
  sendLetter,
  type ServerList,
  type ServerLists,
} from "./server-requests";
import { settleChanges, type AnsweredChange } from "./settle-changes";

const longestUnsettled = 1_000; // ms

/** Runs a step. A failure that concerns nothing else is told when the run is through. */
type Attempt = <Result>(step: () => Promise<Result>) => Promise<Result | undefined>;

export class OrganizerSync {
  readonly #store: AccountStore;
  readonly #connection: OrganizerConnection;
  /** The server didn't answer the last run. */
  isSilent = false;
  #running: { account: Account; outcome: Promise<SyncOutcome> } | undefined;

  constructor(store: AccountStore, connection: OrganizerConnection) {
    this.#store = store;
    this.#connection = connection;
  }

  /** Who asks while a run for the same account is under way shares it. */
  async sync(): Promise<SyncOutcome> {
    const account = await this.#store.account();
    while (this.#running && this.#running.account !== account) {
      await this.ended();
      account.assertOpen();
    }
    if (!this.#running) {
      const running = { account, outcome: this.#run(account) };
      this.#running = running;
      const end = () => {
        if (this.#running === running) this.#running = undefined;
      };
      running.outcome.then(end, end);
    }
    return this.#running.outcome;
  }

  /** With all that is here by now: the run under way may have begun without it. */
  async next(): Promise<SyncOutcome> {
    await this.ended();
    return this.sync();
  }

  async ended(): Promise<void> {
    await this.#running?.outcome.catch(() => {}); // whoever started it hears of its failure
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

  async #run(account: Account): Promise<SyncOutcome> {
    if (account.isLocal || account.hasEnded) return { local: true };
    const route = syncRoute(this.#connection.settings, this.#connection.interfaces());
    if (!route.allowed) {
      account.status = route.reason;
      return { paused: true };
    }
    try {
      const hasFollowed = await this.#exchange(account);
      if (hasFollowed) await this.#exchange(account);
      account.assertOpen();
      account.status = "Up to date.";
      this.isSilent = false;
      return { synced: true };
    } catch (error) {
      account.status = (error as Error).message;
      this.isSilent = endsRun(error);
      throw error;
    }
  }

  /** Tells whether the account has followed what was done in the folder: that is still to be sent. */
  async #exchange(account: Account): Promise<boolean | undefined> {
    const failures: unknown[] = [];
    const attempt: Attempt = async (step) => {
      try {
        return await step();
      } catch (error) {
        if (endsRun(error)) throw error;
        failures.push(error);
        return undefined;
      }
    };
    const { answered = [] } = account.cache;
    const waits = (error: unknown) => {
      account.assertOpen();
      failures.push(error);
    };
    await this.#store.bringEarlierWork(account).catch(waits);
    const sent = await this.#sendChanges(attempt, account);
    for (const draft of account.cache.mail.drafts)
      if (draft.queued) await attempt(() => this.#sendLetter(draft, account));
    const lists = new Map<OrganizerKind, ServerList>();
    for (const kind of organizerKinds)
      await attempt(async () => void lists.set(kind, await listItems(kind, account)));
    await attempt(() => this.#leaveOutDeleted(sent, lists, account));
    await attempt(() => this.#takeOver(lists, answered, account));
    const hasFollowed = await attempt(() => this.#followLocalEdits(account));
    const there = [...lists.values()].flatMap(({ items }) => items);
    await attempt(() => account.leaveLocal(there));
    await attempt(() => this.#refreshConnectedTasks(account));
    if (failures.length > 0) throw failures[0];
    return hasFollowed;
  }

  /**
   * Each write of a full cache takes longer than a request, so answers are settled together.
   * One that is lost before that comes again: the server knows a change that is sent twice. Gives
   * the items that it took.
   */
  async #sendChanges(attempt: Attempt, account: Account): Promise<ReadonlySet<string>> {
    const sent = new Set<string>();
    let answered: AnsweredChange[] = [];
    let lastSettled = Date.now();
    const settle = async () => {
      const changes = answered;
      answered = [];
      const taken = changes.flatMap(({ operation, refusal }) => (refusal ? [] : [operation]));
      for (const { id } of taken) sent.add(id);
      try {
        await account.leaveLocal(taken);
      } finally {
        if (changes.length > 0) await account.mutate((cache) => settleChanges(cache, changes));
      }
      lastSettled = Date.now();
    };
    try {
      for (const operation of account.cache.pending) {
        await attempt(async () => {
          // The user may have changed the item again since, or be about to.
          const latest = () =>
            account.unchanged(async () => leavingChange(account.cache, operation));
          let change = await latest();
          if (change?.unanswered) {
            answered.push(await sendChange(change.unanswered, account));
            await settle();
            change = await latest();
          }
          if (change) answered.push(await sendChange(change, account));
        });
        if (Date.now() - lastSettled > longestUnsettled) await settle();
      }
    } finally {
      await settle();
    }
    return sent;
  }

  /**
   * Another computer may have sent an item before, and the answer is the one that it got. Where the
   * item isn't listed, somebody has deleted it since.
   */
  async #leaveOutDeleted(sent: ReadonlySet<string>, lists: ServerLists, account: Account) {
    await account.mutate((cache) => {
      for (const [kind, { items }] of lists) {
        const there = new Set(items.map(({ id }) => id));
        const isLeft = ({ id }: OrganizerItem) => there.has(id) || !sent.has(id);
        if (!cache[kind].every(isLeft)) cache[kind] = cache[kind].filter(isLeft);
      }
    });
  }

  /** Somebody here may have edited or deleted a row while another computer sent it. */
  async #followLocalEdits(account: Account): Promise<boolean> {
    return account.local.unchanged(() =>
      account.mutate((cache) => {
        const { beside, local } = account;
        return followLocalEdits(cache, { beside, local: local.cache });
      }),
    );
  }

  /**
   * What waits or is in conflict here stays as the user has it. While a list is missing, nobody
   * knows whether the server is as it was: until then what it lacks stays, too. `answered` are
   * the saves that it took before this run.
   */
  async #takeOver(lists: ServerLists, answered: readonly AnsweredSave[], account: Account) {
    const isEarlier = await hasReturned(lists, answered, account);
    const areAllHere = lists.size === organizerKinds.length;
    const sent = await account.mutate((cache) => {
      if (isEarlier) holdLostItems(cache, lists);
      const sent = compareConflicts(cache, lists);
      for (const [kind, { items, connected }] of lists) {
        const there = new Set(items.map(({ id }) => id));
        const own = new Map(
          [...cache.conflicts, ...cache.pending]
            .filter((change) => change.kind === kind)
            .map((change) => [change.id, change]),
        );
        const kept = [...own.values()].filter(({ action }) => action !== "delete");
        const rows = [...items.filter(({ id }) => !own.has(id)), ...kept.map(({ value }) => value)];
        if (!areAllHere)
          rows.push(...cache[kind].filter(({ id }) => !there.has(id) && !own.has(id)));
        cache[kind] = withKeptRows(cache[kind], rows, { isOrdered: false });
        if (connected)
          cache.providerCalendar = withKeptRows(cache.providerCalendar ?? [], connected);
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

  async #refreshConnectedTasks(account: Account) {
    const tasks = await connectedTasks(account);
    if (!tasks) return; // an older server
    await account.mutate((cache) => {
      cache.providerTasks = withKeptRows(cache.providerTasks ?? [], tasks);
    });
  }

  async #sendLetter(draft: MailDraft, account: Account) {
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
}

/** No answer came, or the server wants to be left alone: whatever follows would fail alike. */
function endsRun(error: unknown): boolean {
  const { status } = error as LibraryRefusal;
  return status === undefined || [401, 429, 503].includes(status);
}
