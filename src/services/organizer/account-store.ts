// Keeps one cache for each account and the loaded one in memory. The local account's file
// lies in the workspace, where sync or the user may replace it at any time; the others are
// sealed in the data directory. None is ever deleted: an account that returns finds its own.

import path from "node:path";
import { setImmediate as othersTurn } from "node:timers/promises";
import { removeUnfinishedFiles } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { isSameFile, readRegularFile, type FileStamp } from "../../core/files/read-regular-file";
import { sha256 } from "../../core/files/sha256";
import { stageFile } from "../../core/files/stage-file";
import type { AccountContext } from "../../core/services/organizer";
import type { LibraryRequest } from "../../core/services/workspace";
import type { ConnectionManager } from "../../workspace/connection/connection-manager";
import { mediaJson } from "../transport/media-json";
import { cacheOf } from "./cache-text";
import { fittingText } from "./make-room";
import { emptyCache, type CacheEdit, type OrganizerCache } from "./organizer-cache";
import { PatientVault } from "./patient-vault";

const largestFile = 32 * 1024 * 1024; // bytes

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
  | "status"
  | "start"
  | "syncNow"
>;

export type OrganizerFolders = { dataDirectory: string; workspace: string };

type LoadedAccount = {
  readonly key: string;
  readonly file: string;
  cache: OrganizerCache;
  /** The file as it was last read or written; nothing while there is none. */
  stamp: FileStamp | undefined;
};

/**
 * Each piece of work takes the context first and hands it on: once another account is
 * connected, everything that still runs for the old one fails.
 */
export class AccountStore {
  /** Shown with everything of the account: what its last sync came to. */
  status = "";

  readonly #connection: OrganizerConnection;
  readonly #folders: OrganizerFolders;
  protected readonly vault: PatientVault;
  readonly #closing = new AbortController();
  #loaded: LoadedAccount | undefined;
  #loading: { context: AccountContext; account: Promise<LoadedAccount> } | undefined;
  /** The end of the latest change. Never fails. */
  #lastChange: Promise<unknown> = Promise.resolve();

  constructor(connection: OrganizerConnection, folders: OrganizerFolders) {
    this.#connection = connection;
    this.#folders = folders;
    this.vault = new PatientVault(connection);
    for (const file of [this.#fileOf("local"), this.#fileOf("")])
      if (entryAt(path.dirname(file))?.isDirectory()) removeUnfinishedFiles(path.dirname(file));
  }

  /** "local" without an account; else a name that tells the server and the pairing. */
  identity(): string {
    const config = this.#connection.mediaClient?.config;
    return config?.scope === "zezavav" ? sha256(`${config.origin}\0${config.token}`) : "local";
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
      if (isGone(account)) this.#writeAnew(account, context);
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
    const { key } = context;
    const file = this.#fileOf(key);
    const stamp = entryAt(file);
    let cache = emptyCache;
    if (stamp) {
      if (!stamp.isFile() || stamp.size > largestFile)
        throw new Error("The organizer cache is invalid. Your files are preserved.");
      const bytes = readRegularFile(file, { maxBytes: largestFile, expected: stamp });
      const text = key === "local" ? bytes.toString() : await this.vault.unseal(bytes);
      await othersTurn(); // each step may take its time with a full cache
      cache = await cacheOf(text);
    }
    this.requireContext(context);
    if (this.#loaded?.key !== key) this.status = "";
    this.#loaded = { key, file, cache, stamp };
    return this.#loaded;
  }

  #fileOf(key: string): string {
    const { dataDirectory, workspace } = this.#folders;
    return key === "local"
      ? path.join(workspace, "Organizer", "Local.json")
      : path.join(dataDirectory, `organizer-${key}.bin`);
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

  /** Somebody removed the file, but nobody here the appointments in it. */
  #writeAnew(account: LoadedAccount, context: AccountContext) {
    account.stamp = undefined;
    this.#lastChange = this.#lastChange
      .then(() => this.#write(account, account.cache, context))
      .catch((error: Error) => (this.status = error.message));
  }

  /** Answers false, with nothing written, when the file was replaced meanwhile. */
  async #write(account: LoadedAccount, cache: OrganizerCache, context: AccountContext) {
    const { key, file } = account;
    const { kept, text } = await fittingText(cache);
    await othersTurn();
    this.requireContext(context, true);
    const bytes = key === "local" ? Buffer.from(text) : await this.vault.seal(text);
    this.requireContext(context, true);
    try {
      const staged = await stageFile(file, bytes);
      try {
        this.requireContext(context, true);
        if (this.#loaded !== account || !isUntouched(account)) return false;
        staged.publish();
      } finally {
        staged.discard();
      }
    } catch (error) {
      throw explained(error, "Your earlier data is still there.");
    }
    account.cache = kept;
    account.stamp = entryAt(file);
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

function isSameContext(one: AccountContext, other: AccountContext): boolean {
  return one.key === other.key && one.generation === other.generation;
}

/** Whether no other file has taken the place of the one last read or written. */
function isUntouched({ key, file, stamp }: LoadedAccount): boolean {
  if (key !== "local") return true;
  const found = entryAt(file);
  return !found || (stamp !== undefined && isSameFile(found, stamp));
}

function isGone({ key, file, stamp }: LoadedAccount): boolean {
  return key === "local" && stamp !== undefined && !entryAt(file);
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
