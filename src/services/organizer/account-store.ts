// All accounts of this computer: one for each pairing, and its own. Each has a file, which is found by
// the account's key whether it is the current one or not. None is ever deleted.

import { readdirSync } from "node:fs";
import path from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { removeUnfinishedFiles } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { sha256 } from "../../core/files/sha256";
import { organizerFile } from "../../core/model/organizer";
import type { AccountContext } from "../../core/services/organizer";
import type { LibraryRequest } from "../../core/services/workspace";
import type { ConnectionManager } from "../../workspace/connection/connection-manager";
import { Account } from "./account";
import { AccountFile } from "./account-file";
import { takeInConflictCopies } from "./conflict-copies";

const longestStart = 3_000; // ms

/** What the organizer uses of the connection. */
export type OrganizerConnection = Pick<
  ConnectionManager,
  | "generation"
  | "mediaClient"
  | "settings"
  | "status"
  | "interfaces"
  | "seal"
  | "unseal"
  | "libraryRequest"
  | "isPairingAwaited"
  | "start"
  | "syncNow"
>;

export type OrganizerFolders = { dataDirectory: string; workspace: string };

export class AccountStore {
  protected readonly connection: OrganizerConnection;
  protected readonly folder: string;
  readonly #closing = new AbortController();
  readonly #local: AccountFile;
  /** Those that were opened, by their keys. */
  readonly #files = new Map<string, AccountFile>();
  #start: Promise<unknown> | undefined;

  constructor(connection: OrganizerConnection, { dataDirectory, workspace }: OrganizerFolders) {
    this.connection = connection;
    this.folder = dataDirectory;
    this.#local = new AccountFile(path.join(workspace, organizerFile));
    this.#files.set("local", this.#local);
    for (const folder of [path.dirname(this.#local.path), dataDirectory])
      if (entryAt(folder)?.isDirectory()) removeUnfinishedFiles(folder);
  }

  get #config() {
    const config = this.connection.mediaClient?.config;
    return config?.scope === "zezavav" ? config : undefined;
  }

  /** "local" without an account; else a name that tells the server and the pairing. */
  identity(): string {
    const config = this.#config;
    return config ? sha256(`${config.origin}\0${config.token}`) : "local";
  }

  context(): AccountContext {
    return { key: this.identity(), generation: this.connection.generation };
  }

  isCurrent({ key, generation }: AccountContext): boolean {
    return generation === this.connection.generation && key === this.identity();
  }

  /** Throws unless the context is the current one. */
  requireContext(context: AccountContext): void {
    if (!this.isCurrent(context))
      throw new Error("The connected account changed. Your previous account data is preserved.");
  }

  /** Nobody knows yet which account is the user's. Where none ever had a file, only files are paired. */
  get #isAwaited(): boolean {
    return this.connection.isPairingAwaited && accountKeys(this.folder).length > 0;
  }

  /** Asks the user for his password again. */
  async unlock(): Promise<void> {
    if (!this.#isAwaited) return;
    await this.connection.start();
    if (this.#isAwaited)
      throw new Error(
        "Your credential store is still locked. Unlock it, or pair this computer again.",
      );
    this.connection.syncNow(); // which also tells the window
  }

  /** The account of this key, or else the current one, with all that is kept of it. */
  async account(key?: string): Promise<Account> {
    if (key === undefined && this.#isAwaited) await this.#takenUp();
    const current = this.context();
    const context = key === undefined ? current : { ...current, key: this.#heirOf(key) };
    const file = this.#fileOf(context.key);
    if (context.key === current.key) file.server = this.#config?.origin;
    await file.read();
    if (file === this.#local) await takeInConflictCopies(file);
    return new Account(this, file, context);
  }

  /** The key of the account that has taken over what was begun under this one, or else this one. */
  #heirOf(key: string): string {
    for (const [heir, { cache }] of this.#files)
      if (cache.takenOver?.includes(key)) return this.#heirOf(heir);
    return key;
  }

  /**
   * A saved pairing is taken up a moment after the start, or when its user has typed his password. What
   * he wrote before that would be in this computer's own account, where he doesn't look for it.
   */
  async #takenUp(): Promise<void> {
    const { connection } = this;
    // Whoever has refused his password isn't asked again before he wants something.
    if (connection.status.state !== "locked")
      this.#start ??= Promise.race([connection.start(), pause(longestStart, 0, { ref: false })]);
    await this.#start?.catch(() => {});
    if (this.#isAwaited)
      throw new Error(
        "Your mail and organizer are locked. “Check mail” and “Sync now” ask you to unlock your credential store.",
      );
  }

  #fileOf(key: string): AccountFile {
    let file = this.#files.get(key);
    if (!file) {
      assertKey(key);
      file = new AccountFile(accountPath(this.folder, key), this.connection);
      this.#files.set(key, file);
    }
    return file;
  }

  libraryRequest(route: string, options: LibraryRequest): Promise<Response> {
    return this.connection.libraryRequest(route, { ...options, signal: this.#closing.signal });
  }

  /** For good: what the server has not answered by now is asked again another time. */
  protected breakOffRequests(): void {
    this.#closing.abort(new Error("Tamwick is closing. Your changes remain saved."));
  }

  /** When all changes so far are on the disk. */
  protected async changesEnded(): Promise<void> {
    await Promise.all([...this.#files.values()].map((file) => file.ended()));
  }
}

/** Of all accounts but this computer's own. */
export function accountKeys(folder: string): string[] {
  const keys = readdirSync(folder).map((name) => /^organizer-([0-9a-f]{64})\.bin$/.exec(name)?.[1]);
  return keys.filter((key) => key !== undefined);
}

export const accountPath = (folder: string, key: string) =>
  path.join(folder, `organizer-${key}.bin`);

/** Pages name accounts, too, and the names become those of files. */
export function assertKey(key: unknown): void {
  if (key !== "local" && !/^[0-9a-f]{64}$/.test(String(key))) throw new Error("Invalid account.");
}
