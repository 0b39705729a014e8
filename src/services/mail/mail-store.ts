// Mail as people read it: folders that are checked one after the other, messages that are
// kept for the time without a connection, and moves between the inbox and spam.

import {
  mailFolderItems,
  mergeMailFolders,
  providerMailFolders,
  validateMailFolder,
} from "../../core/model/mail-folders";
import { fail } from "../../core/model/fail";
import { isRecord } from "../../core/model/is-record";
import type { MailDraftView, MailMessage, MailView, OutboxEntry } from "../../core/model/mail";
import { isMailId } from "../../core/model/mail-id";
import { sameValue } from "../../core/model/same-value";
import { rowsWithId } from "../../core/model/server-rows";
import type { LibraryRequest } from "../../core/services/workspace";
import { syncRoute } from "../../workspace/connection/network-route";
import type { Account } from "../organizer/account";
import type { AccountStore, OrganizerConnection } from "../organizer/account-store";
import { isRow } from "../organizer/cache-text";
import { mostOutboxEntries } from "../organizer/organizer-cache";
import { withKeptRows } from "../organizer/same-rows";
import type { LibraryRefusal } from "../transport/media-json";
import { BodiesToFetch, withBodies } from "./mail-bodies";
import { draftView, storeDraft, type EditedDraft } from "./mail-drafts";
import { mailPageView, readMailPages } from "./mail-pages";

const timeBetweenDiscoveries = 60_000; // ms

type Ask = (route: string) => Promise<unknown>;
type Check = { automatic?: boolean; more?: boolean };

export class MailStore {
  readonly #store: AccountStore;
  readonly #connection: OrganizerConnection;
  readonly #bodies = new BodiesToFetch();
  /** The checks that wait or run, by what they check. */
  readonly #checks = new Map<string, Promise<MailView>>();
  /** The end of the latest check. Never fails. */
  #lastCheck: Promise<unknown> = Promise.resolve();

  constructor(store: AccountStore, connection: OrganizerConnection) {
    this.#store = store;
    this.#connection = connection;
  }

  async mailView(folder = "inbox"): Promise<MailView> {
    validateMailFolder(folder);
    return this.#view(folder, await this.#store.account());
  }

  #view(folder: string, account: Account): MailView {
    const { cache, context, isLocal, status } = account;
    const { mail } = cache;
    const items = mail.folders.get(folder) ?? [];
    return {
      autoImages: mail.autoImages === true,
      items,
      page: mailPageView(items, mail.pages.get(folder)),
      folders: mailFolderItems(mail.folderList),
      drafts: mail.drafts.map(draftView),
      outbox: mail.outbox,
      status,
      account: context.key,
      local: isLocal,
    };
  }

  /** Checks run one after the other. Who asks for one that waits already shares it. */
  async refreshMail(
    folder = "inbox",
    { automatic = false, more = false }: Check = {},
  ): Promise<MailView> {
    validateMailFolder(folder);
    const account = await this.#store.account();
    const name = JSON.stringify([account.context, folder, automatic, more]);
    const waiting = this.#checks.get(name);
    if (waiting) return waiting;
    const check = this.#lastCheck
      .then(() => this.#refreshMailPage(folder, { automatic, more }, account))
      .finally(() => this.#checks.delete(name));
    this.#checks.set(name, check);
    this.#lastCheck = check.catch(() => {});
    return check;
  }

  async #refreshMailPage(
    folder: string,
    { automatic, more }: Required<Check>,
    account: Account,
  ): Promise<MailView> {
    const { settings, interfaces } = this.#connection;
    const mustWait = automatic && !syncRoute(settings, interfaces()).allowed;
    if (!account.isLocal && !mustWait) {
      const ask = (route: string) => account.json(route, {}, { respectNetworkPolicy: automatic });
      if (!more) {
        await this.#discoverFolders(ask, automatic, account);
        await this.#refreshOutbox(ask, account);
      }
      await this.#readFolder(ask, { folder, more, account });
    }
    return this.#view(folder, account);
  }

  async #discoverFolders(ask: Ask, automatic: boolean, account: Account) {
    const { folderList, folderDiscoveryAt = 0 } = account.cache.mail;
    const isRecent =
      folderList && Math.abs(Date.now() - folderDiscoveryAt) < timeBetweenDiscoveries;
    if (automatic && isRecent) return;
    let answer: unknown;
    try {
      answer = await ask("/mail/folders");
    } catch (error) {
      if ((error as LibraryRefusal).status === 404) return; // an older server
      throw error;
    }
    const incoming = providerMailFolders(answer);
    await account.mutate(({ mail }) => {
      const merged = mergeMailFolders(mail.folderList, incoming, mail.folders);
      if (!sameValue(mail.folderList, merged)) mail.folderList = merged;
      mail.folderDiscoveryAt = Date.now();
    });
  }

  async #refreshOutbox(ask: Ask, account: Account) {
    const answer = await ask("/mail/outbox");
    if (!Array.isArray(answer)) throw new Error("Invalid Outbox response.");
    const entries: OutboxEntry[] = rowsWithId(answer).slice(0, mostOutboxEntries);
    await account.mutate(({ mail }) => {
      mail.outbox = withKeptRows(mail.outbox, entries);
    });
  }

  /** Reads what is new in a folder, with its newest messages, and keeps both in one change. */
  async #readFolder(
    ask: Ask,
    { folder, more, account }: { folder: string; more: boolean; account: Account },
  ) {
    const { mail } = account.cache;
    const before = mail.pages.get(folder);
    const kept = { items: mail.folders.get(folder), metadata: before, more };
    const { items, metadata, changed } = await readMailPages(ask, folder, kept);
    const ids = this.#bodies.next(mail, items);
    const messages = await this.#fetchBodies(ask, ids, account);
    await account.mutate(({ mail }) => {
      // Where a message was moved out of the folder meanwhile, the next check reads it anew.
      if (changed && metadata && mail.pages.get(folder) === before) {
        if (mail.folders.get(folder) !== items) {
          const others = [...mail.folders].filter(([name]) => name !== folder);
          mail.folders = new Map([...others, [folder, items]]);
        }
        const { total, revision } = metadata;
        if (before?.total !== total || before.revision !== revision)
          mail.pages = new Map(mail.pages).set(folder, metadata);
      }
      if (messages.length > 0) mail.messages = withBodies(mail, items, messages);
    });
    if (messages.length > 0) this.#bodies.fetched(ids, account.cache.mail);
  }

  /** For reading without a connection. A check that can't have them still shows its rows. */
  async #fetchBodies(ask: Ask, ids: readonly string[], account: Account): Promise<MailMessage[]> {
    if (ids.length === 0) return [];
    try {
      const answer = await ask(`/emails/cache?ids=${ids.join(",")}`);
      const items = isRecord(answer) ? answer.items : undefined;
      const isAsked = (item: unknown) => isRow(item) && ids.includes(item.id);
      if (!Array.isArray(items) || !items.every(isAsked))
        fail(502, "Invalid cached message response.");
      return items;
    } catch (error) {
      account.assertConnected();
      this.#bodies.failed(ids, error);
      return [];
    }
  }

  /** What can't be kept is shown all the same. */
  async message(id: string): Promise<MailMessage> {
    if (!isMailId(id)) throw new Error("Invalid message.");
    const account = await this.#store.account();
    const kept = account.cache.mail.messages.get(id);
    if (kept) return kept;

    const message = await account.json(`/emails/${id}`, {}, { respectNetworkPolicy: false });
    if (!isRow(message) || message.id !== id) throw new Error("Invalid message response.");
    try {
      await account.mutate(({ mail }) => {
        mail.messages = new Map(mail.messages).set(id, message);
      });
    } catch (error) {
      console.error(error);
    }
    return message;
  }

  async moveMail(id: string, folder: "inbox" | "spam"): Promise<void> {
    if (!["inbox", "spam"].includes(folder) || !isMailId(id)) throw new Error("Invalid mail move.");
    const account = await this.#store.account();
    const request: LibraryRequest = { method: "PUT", body: { folder } };
    await account.json(`/emails/${id}`, request, { respectNetworkPolicy: false });
    await account.mutate(({ mail }) => {
      const folders = new Map(mail.folders);
      const pages = new Map(mail.pages);
      for (const [name, rows] of mail.folders) {
        const others = rows.filter((row) => row.id !== id);
        if (name !== folder && others.length === rows.length) continue;
        folders.set(name, others);
        pages.delete(name); // the next check reads it anew
      }
      const messages = new Map(mail.messages);
      messages.delete(id);
      Object.assign(mail, { folders, pages, messages });
    });
  }

  /** A letter stays with the account under which it was begun, and leaves only from there. */
  async draft(value: EditedDraft, { queue = false } = {}): Promise<MailDraftView> {
    const account = await this.#store.account(value.account);
    if (queue) account.assertConnected();
    const { isLocal } = account;
    const draft = await account.mutate((cache) => storeDraft(cache, value, { queue, isLocal }));
    return draftView(draft);
  }

  async setImagePreference(enabled: boolean): Promise<boolean> {
    if (typeof enabled !== "boolean") throw new Error("Invalid image preference.");
    const account = await this.#store.account();
    await account.mutate(({ mail }) => {
      mail.autoImages = enabled;
    });
    return enabled;
  }

  /** When no check runs any more. */
  async ended(): Promise<void> {
    await this.#lastCheck;
  }
}
