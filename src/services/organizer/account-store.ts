// Which account is in view. This computer's own organizer stands beside it, and in for a missing
// one. An account whose pairing ends stays in view, and the next pairing with its server takes
// over what never got there. No file of an account is ever deleted.

import { entryAt } from "../../core/files/entry-at";
import { removeUnfinishedFiles } from "../../core/files/atomic-file";
import { sha256 } from "../../core/files/sha256";
import { organizerFile } from "../../core/model/organizer";
import type { AccountContext } from "../../core/services/organizer";
import type { LibraryRequest } from "../../core/services/workspace";
import type { ConnectionManager } from "../../workspace/connection/connection-manager";
import { Account } from "./account";
import { AccountFile, readCache } from "./account-file";
import { KnownAccounts } from "./known-accounts";
import { LocalFile } from "./local-file";
import type { OrganizerCache } from "./organizer-cache";
import { PatientVault } from "./patient-vault";
import { withUnsentWork } from "./unsent-work";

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
  | "start"
  | "syncNow"
>;

export type OrganizerFolders = { dataDirectory: string; workspace: string };

type Connected = { key: string; server: string };

const unreadable = `What you keep only in your Tamwick folder can’t be read. Bring back an earlier version of “${organizerFile}” there, or remove it.`;

export class AccountStore {
  readonly #connection: OrganizerConnection;
  readonly #accounts: KnownAccounts;
  protected readonly vault: PatientVault;
  readonly #closing = new AbortController();
  readonly #local: LocalFile;
  /** Of the account that was opened last, unless it is the local one. */
  #file: { key: string; file: AccountFile } | undefined;
  /** Earlier accounts that wait for the next start. */
  readonly #unreadable = new Set<string>();
  #opened: { context: AccountContext; account: Promise<Account> } | undefined;

  constructor(connection: OrganizerConnection, { dataDirectory, workspace }: OrganizerFolders) {
    this.#connection = connection;
    this.#local = new LocalFile(workspace);
    this.#accounts = new KnownAccounts(dataDirectory);
    this.vault = new PatientVault(connection);
    for (const folder of [this.#local.folder, dataDirectory])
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

  leaveAccount(): void {
    this.#accounts.leave();
  }

  context(): AccountContext {
    return { key: this.identity(), generation: this.#connection.generation };
  }

  /** Throws unless the context is the current one. */
  requireContext(context: AccountContext): void {
    if (!isSameContext(context, this.context()))
      throw new Error("The connected account changed. Your previous account data is preserved.");
  }

  /** Why work that runs by itself should leave the credential store alone for now. */
  get refusal(): Error | undefined {
    return this.identity() === "local" ? undefined : this.vault.refusal;
  }

  /** Another computer has changed what is in the folder. */
  protected get hasFolderNews(): boolean {
    return this.#local.hasNews;
  }

  /** There is an account, but nobody has unlocked the credential store that knows it so far. */
  get isLocked(): boolean {
    return this.#connection.isPairingAwaited;
  }

  /** Asks the user for his password again, so that the account takes the local one's place. */
  async unlock(): Promise<void> {
    if (!this.isLocked) return;
    await this.#connection.start();
    if (this.isLocked) throw new Error("Your credential store is still locked. Unlock it first.");
    this.#connection.syncNow(); // which also tells the window
  }

  /**
   * The account that is current now, with all that is kept of it. With `patiently`, for what runs
   * by itself, nobody is asked again for a refused password.
   */
  async account({ context = this.context(), patiently = false } = {}): Promise<Account> {
    this.requireContext(context);
    const file = this.#fileOf(context.key);
    if (patiently && this.refusal && !file.isUntouched) throw this.refusal;
    if (!this.#opened || !isSameContext(this.#opened.context, context)) {
      const opened = { context, account: this.#open(file, context) };
      this.#opened = opened;
      opened.account.catch(() => {
        if (this.#opened === opened) this.#opened = undefined;
      });
    }
    const account = await this.#opened.account;
    await file.read();
    await this.#local.read().catch(() => (account.status = unreadable));
    account.assertOpen();
    file.bringBack();
    this.#local.bringBack();
    return account;
  }

  #fileOf(key: string): AccountFile {
    if (key === "local") return this.#local;
    if (this.#file?.key !== key)
      this.#file = { key, file: new AccountFile(this.#accounts.fileOf(key), this.vault) };
    return this.#file.file;
  }

  async #open(file: AccountFile, context: AccountContext): Promise<Account> {
    const connected = this.#connected();
    const server = connected?.server ?? this.#accounts.serverOf(context.key);
    const local = new Account(this, this.#local, { context, server: undefined, hasEnded: false });
    await file.read();
    if (context.key === "local") return local;
    const account = new Account(this, file, { context, server, hasEnded: !connected }, local);
    await this.bringEarlierWork(account).catch((error: Error) => {
      account.assertOpen();
      account.status = error.message; // the next sync tries again
    });
    if (file.isOnDisk) this.noteKept(account);
    return account;
  }

  /**
   * From now on the account stays in view when its pairing ends. Where that can't be noted, as on
   * a full disk, the next pairing still finds its work.
   */
  noteKept(account: Account): void {
    const connected = this.#connected();
    if (connected?.key !== account.context.key) return;
    try {
      this.#accounts.connected(connected.key, connected.server);
    } catch (error) {
      account.status = (error as Error).message;
    }
  }

  /** All that earlier pairings with the same server left unsent. */
  async bringEarlierWork(account: Account): Promise<void> {
    const { server, hasEnded } = account;
    if (server === undefined || hasEnded) return;
    const isNews = (other: string) =>
      !account.cache.takenOver?.includes(other) && !this.#unreadable.has(other);
    const earlier: { key: string; cache: OrganizerCache }[] = [];
    for (const key of this.#accounts.othersOf(server, account.context.key).filter(isNews))
      await readCache(this.#accounts.fileOf(key), this.vault).then(
        ({ cache }) => earlier.push({ key, cache }),
        () => this.#unreadable.add(key),
      );
    const areTaken = new Set(earlier.flatMap(({ cache }) => cache.takenOver ?? []));
    const failures: unknown[] = [];
    for (const { key, cache: left } of earlier.filter(({ key }) => !areTaken.has(key)))
      await account
        .mutate((cache) => {
          const takenOver = [...(cache.takenOver ?? []), key, ...(left.takenOver ?? [])];
          Object.assign(cache, withUnsentWork(cache, left), { takenOver });
        })
        .catch((error: unknown) => failures.push(error));
    if (failures.length > 0) throw failures[0];
  }

  libraryRequest(route: string, options: LibraryRequest): Promise<Response> {
    return this.#connection.libraryRequest(route, { ...options, signal: this.#closing.signal });
  }

  /** For good: what the server has not answered by now is asked again another time. */
  protected breakOffRequests(): void {
    this.#closing.abort(new Error("Tamwick is closing. Your changes remain saved."));
  }

  /** When all changes so far are on the disk. */
  protected async changesEnded(): Promise<void> {
    await Promise.all([this.#local.ended(), this.#file?.file.ended()]);
  }
}

function isSameContext(one: AccountContext, other: AccountContext): boolean {
  return one.key === other.key && one.generation === other.generation;
}
