// Keeps one cache for each account and the loaded one in memory. The local account's file
// lies in the workspace, where sync or the user may replace it at any time; the others are
// sealed in the data directory. None is ever deleted. An account whose pairing ends stays in
// view, and the next pairing with its server takes over what never got there.

import { rmSync } from "node:fs";
import path from "node:path";
import { setImmediate as othersTurn } from "node:timers/promises";
import { removeUnfinishedFiles } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { sha256 } from "../../core/files/sha256";
import { organizerFile } from "../../core/model/organizer";
import type { AccountContext } from "../../core/services/organizer";
import type { LibraryRequest } from "../../core/services/workspace";
import type { ConnectionManager } from "../../workspace/connection/connection-manager";
import { mediaJson } from "../transport/media-json";
import {
  conflictCopiesOf,
  isGone,
  isUntouched,
  readAccount,
  replaceFile,
  type AccountPlace,
  type LoadedAccount,
} from "./account-file";
import { merged, withVersions } from "./item-versions";
import { KnownAccounts } from "./known-accounts";
import { fittingText, hasRoom } from "./make-room";
import { emptyCache, type CacheEdit, type MailDraft, type OrganizerCache } from "./organizer-cache";
import { PatientVault } from "./patient-vault";
import { withLetters, withUnsentWork } from "./unsent-work";

/** What the organizer uses of the connection. */
export type OrganizerConnection = Pick<
  ConnectionManager,
  | "generation"
  | "mediaClient"
  | "settings"
  | "interfaces"
  | "seal"
  | "unseal"
  | "libraryRequest"
  | "isPairingAwaited"
  | "status"
  | "start"
  | "syncNow"
>;

export type OrganizerFolders = { dataDirectory: string; workspace: string };

type Connected = { key: string; server: string };

/** A cache with what it lacked. `clear` takes that away where it was, once the cache is written. */
type Completed = { whole: OrganizerCache; clear?: () => Promise<void> };

/**
 * Each piece of work takes the context first and hands it on: once another account is
 * connected, everything that still runs for the old one fails.
 */
export class AccountStore {
  /** Shown with everything of the account: what its last sync came to. */
  status = "";

  readonly #connection: OrganizerConnection;
  readonly #localFile: string;
  readonly #accounts: KnownAccounts;
  protected readonly vault: PatientVault;
  readonly #closing = new AbortController();
  #loaded: LoadedAccount | undefined;
  #loading: { context: AccountContext; account: Promise<LoadedAccount> } | undefined;
  /** The end of the latest change. Never fails. */
  #lastChange: Promise<unknown> = Promise.resolve();

  constructor(connection: OrganizerConnection, folders: OrganizerFolders) {
    this.#connection = connection;
    this.#localFile = path.join(folders.workspace, organizerFile);
    this.#accounts = new KnownAccounts(folders.dataDirectory);
    this.vault = new PatientVault(connection);
    for (const folder of [path.dirname(this.#localFile), folders.dataDirectory])
      if (entryAt(folder)?.isDirectory()) removeUnfinishedFiles(folder);
  }

  /**
   * "local" without an account; else a name that tells the server and the pairing. One whose
   * pairing has ended gives way to another account only, or to a user who removes it.
   */
  identity(): string {
    const { isPairingAwaited } = this.#connection;
    return this.#connected()?.key ?? (isPairingAwaited ? "local" : this.#accounts.last) ?? "local";
  }

  #connected(): Connected | undefined {
    const config = this.#connection.mediaClient?.config;
    if (config?.scope !== "zezavav") return undefined;
    return { key: sha256(`${config.origin}\0${config.token}`), server: config.origin };
  }

  /** The pairing of the account has ended: nothing can be sent or asked for. */
  get hasEnded(): boolean {
    return !this.#connected() && this.identity() !== "local";
  }

  /** The address of the account's server. */
  get server(): string | undefined {
    return this.#connected()?.server ?? this.#accounts.serverOf(this.identity());
  }

  leaveAccount(): void {
    this.#accounts.leave();
  }

  context(): AccountContext {
    return { key: this.identity(), generation: this.#connection.generation };
  }

  current(context: AccountContext): boolean {
    return isSameContext(context, this.context());
  }

  /** Throws unless the context is the current one and, where asked, its cache is loaded. */
  requireContext(context: AccountContext, loaded = false): void {
    if (!this.current(context) || (loaded && this.#loaded?.key !== context.key))
      throw new Error("The connected account changed. Your previous account data is preserved.");
  }

  /** Why work that runs by itself should leave the credential store alone for now. */
  get refusal(): Error | undefined {
    return this.identity() === "local" ? undefined : this.vault.refusal;
  }

  /** There is an account, but nobody has unlocked the credential store that knows it. */
  get isLocked(): boolean {
    return this.#connection.status.state === "locked";
  }

  /** Asks the user for his password again, so that the account takes the local one's place. */
  async unlock(): Promise<void> {
    if (!this.isLocked) return;
    await this.#connection.start();
    if (this.isLocked) throw new Error("Your credential store is still locked. Unlock it first.");
    this.#connection.syncNow(); // which also tells the window
  }

  /** The loaded cache. */
  get state(): OrganizerCache {
    return this.#loaded?.cache ?? emptyCache;
  }

  /** With `patiently`, for what runs by itself, nobody is asked again for a refused password. */
  async load({ patiently = false } = {}): Promise<OrganizerCache> {
    const context = this.context();
    const account = this.#loaded;
    if (account?.key === context.key && isUntouched(account)) {
      if (isGone(account)) {
        // Somebody removed the file, but nobody here the appointments in it.
        account.stamp = undefined;
        this.#writeSoon(account, context);
      }
      return account.cache;
    }
    if (patiently && this.refusal && entryAt(this.#fileOf(context.key))) throw this.refusal;
    return (await this.#loadOnce(context)).cache;
  }

  async #loadOnce(context: AccountContext): Promise<LoadedAccount> {
    if (!this.#loading || !isSameContext(this.#loading.context, context)) {
      const loading = { context, account: this.#read(context) };
      this.#loading = loading;
      const end = () => {
        if (this.#loading === loading) this.#loading = undefined;
      };
      loading.account.then(end, end);
    }
    return this.#loading.account;
  }

  async #read(context: AccountContext): Promise<LoadedAccount> {
    const account = await this.#accountIn(context.key);
    const connected = this.#connected();
    const { whole, clear } = connected
      ? await this.#withEarlierWork(account, connected.server)
      : await this.#withConflictCopies(account);
    this.requireContext(context);
    if (this.#loaded?.key !== account.key) this.status = "";
    if (account.stamp) this.#noteConnected(account);
    this.#loaded = account;
    account.cache = whole;
    if (clear) this.#writeSoon(account, context, clear);
    return account;
  }

  #accountIn(key: string): Promise<LoadedAccount> {
    return this.#accountAt({ key, file: this.#fileOf(key) });
  }

  #accountAt(place: AccountPlace): Promise<LoadedAccount> {
    return readAccount(place, (bytes) => this.vault.unseal(bytes));
  }

  /**
   * From now on it stays in view when its pairing ends: what it has is on the disk. Where that
   * can't be noted, as on a full disk, the next pairing still finds its work.
   */
  #noteConnected({ key }: LoadedAccount) {
    const connected = this.#connected();
    if (connected?.key !== key) return;
    try {
      this.#accounts.connected(key, connected.server);
    } catch (error) {
      this.status = (error as Error).message;
    }
  }

  /**
   * With the letters that were begun on this computer alone, and all that earlier pairings with
   * the same server left unsent. What can't be read, or has no room, waits for another time.
   */
  async #withEarlierWork({ key, cache }: LoadedAccount, server: string): Promise<Completed> {
    let whole = cache;
    const add = async (next: OrganizerCache) => {
      if (next !== whole && (await hasRoom(next))) whole = next;
    };
    const { drafts } = (await this.#accountIn("local").catch(() => noAccount)).cache.mail;
    await add(withLetters(cache, drafts));
    const isHere = ({ id }: MailDraft) => whole.mail.drafts.some((draft) => draft.id === id);
    const letters = drafts.filter(isHere);

    const isNews = (account: string) => !cache.takenOver?.includes(account);
    const earlier: LoadedAccount[] = [];
    for (const account of this.#accounts.othersOf(server, key).filter(isNews))
      await this.#accountIn(account).then(
        (found) => earlier.push(found),
        () => {},
      );
    const areTaken = new Set(earlier.flatMap(({ cache }) => cache.takenOver ?? []));
    for (const { key, cache } of earlier)
      await add({
        ...(areTaken.has(key) ? whole : withUnsentWork(whole, cache)),
        takenOver: [...(whole.takenOver ?? []), key],
      });
    if (whole === cache && letters.length === 0) return { whole };
    return { whole, clear: () => this.#removeLocalLetters(letters) };
  }

  /** They have come along to the connected account, where they can be sent. */
  async #removeLocalLetters(letters: readonly MailDraft[]) {
    if (letters.length === 0) return;
    const local = await this.#accountIn("local");
    const { mail } = local.cache;
    const drafts = mail.drafts.filter(({ id }) => letters.every((letter) => letter.id !== id));
    const next = withVersions(local.cache, { ...local.cache, mail: { ...mail, drafts } });
    await replaceFile(local, Buffer.from((await fittingText(next)).text));
  }

  /** Another computer's file may have come in the place of this one's: nothing of either is lost. */
  async #withConflictCopies(account: LoadedAccount): Promise<Completed> {
    let whole = account.cache;
    const copies: string[] = [];
    for (const copy of conflictCopiesOf(account)) {
      const other = await this.#accountAt(copy).catch(() => undefined);
      const next = other && merged(whole, other.cache);
      if (!next || !(await hasRoom(next))) continue; // it stays where it is
      whole = next;
      copies.push(copy.file);
    }
    const clear = async () => copies.forEach((copy) => rmSync(copy, { force: true }));
    return copies.length > 0 ? { whole, clear } : { whole };
  }

  #fileOf(key: string): string {
    return key === "local" ? this.#localFile : this.#accounts.fileOf(key);
  }

  /** Runs one change after the other. One that fails leaves neither memory nor file changed. */
  mutate<Result>(
    action: (cache: CacheEdit) => Result,
    context: AccountContext = this.context(),
  ): Promise<Result> {
    const change = this.#lastChange.then(() => this.#change(action, context));
    this.#lastChange = change.catch(() => {});
    return change;
  }

  async #change<Result>(
    action: (cache: CacheEdit) => Result,
    context: AccountContext,
  ): Promise<Result> {
    for (;;) {
      this.requireContext(context);
      await this.load();
      this.requireContext(context, true);
      const account = this.#loaded!;
      const edit: CacheEdit = { ...account.cache, mail: { ...account.cache.mail } };
      const result = action(edit);
      if (saysTheSame(account.cache, edit)) {
        account.cache = edit;
        return result;
      }
      if (await this.#write(account, edit, context)) return result;
    }
  }

  /** `next` follows once the file is there. */
  #writeSoon(account: LoadedAccount, context: AccountContext, next = async () => {}) {
    this.#lastChange = this.#lastChange
      .then(() => this.#write(account, account.cache, context))
      .then((isWritten) => (isWritten ? next() : undefined))
      .catch((error: Error) => (this.status = error.message));
  }

  /** Answers false, with nothing written, when the file was replaced meanwhile. */
  async #write(account: LoadedAccount, cache: OrganizerCache, context: AccountContext) {
    const isLocal = account.key === "local";
    const { kept, text } = await fittingText(isLocal ? withVersions(account.cache, cache) : cache);
    await othersTurn();
    this.requireContext(context, true);
    const bytes = isLocal ? Buffer.from(text) : await this.vault.seal(text);
    this.requireContext(context, true);
    const isCurrent = () => {
      this.requireContext(context, true);
      return this.#loaded === account;
    };
    if (!(await replaceFile(account, bytes, isCurrent))) return false;
    account.cache = kept;
    account.stamp = entryAt(account.file);
    this.#noteConnected(account);
    return true;
  }

  /** Asks the server, below its route for this application. */
  async json(
    route: string,
    options: LibraryRequest = {},
    context: AccountContext = this.context(),
    { respectNetworkPolicy = true } = {},
  ): Promise<unknown> {
    this.requireContext(context, true);
    const answer = await this.#connection.libraryRequest(`/api/native/zezavav${route}`, {
      ...options,
      respectNetworkPolicy,
      signal: this.#closing.signal,
    });
    const value = await mediaJson(answer);
    this.requireContext(context, true);
    return value;
  }

  /** For good: what the server has not answered by now is asked again another time. */
  protected breakOffRequests(): void {
    this.#closing.abort(new Error("Tamwick is closing. Your changes remain saved."));
  }

  /** When all changes so far are on the disk. */
  protected async changesEnded(): Promise<void> {
    await this.#lastChange;
  }
}

const noAccount = { cache: emptyCache };

function isSameContext(one: AccountContext, other: AccountContext): boolean {
  return one.key === other.key && one.generation === other.generation;
}

/** A new time alone is not worth writing everything again. */
function saysTheSame(one: OrganizerCache, other: OrganizerCache): boolean {
  const times = ["updated", "folderDiscoveryAt", "mail"];
  const hasSameFields = <Fields extends object>(a: Fields, b: Fields) =>
    Object.keys({ ...a, ...b })
      .filter((name) => !times.includes(name))
      .every((name) => a[name as keyof Fields] === b[name as keyof Fields]);
  return hasSameFields(one, other) && hasSameFields(one.mail, other.mail);
}
