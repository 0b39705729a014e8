// Which account is the current one: that of the pairing, or without one this computer's own. Each
// has a file of its own, which is found again when it returns. None is ever deleted.

import path from "node:path";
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
import { PatientVault } from "./patient-vault";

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

export class AccountStore {
  readonly #connection: OrganizerConnection;
  protected readonly vault: PatientVault;
  protected readonly folder: string;
  readonly #closing = new AbortController();
  readonly #local: AccountFile;
  /** Of the account that was opened last, unless it is the local one. */
  #paired: AccountFile | undefined;

  constructor(connection: OrganizerConnection, { dataDirectory, workspace }: OrganizerFolders) {
    this.#connection = connection;
    this.folder = dataDirectory;
    this.vault = new PatientVault(connection);
    this.#local = new AccountFile(path.join(workspace, organizerFile));
    for (const folder of [path.dirname(this.#local.path), dataDirectory])
      if (entryAt(folder)?.isDirectory()) removeUnfinishedFiles(folder);
  }

  get #config() {
    const config = this.#connection.mediaClient?.config;
    return config?.scope === "zezavav" ? config : undefined;
  }

  /** "local" without an account; else a name that tells the server and the pairing. */
  identity(): string {
    const config = this.#config;
    return config ? sha256(`${config.origin}\0${config.token}`) : "local";
  }

  context(): AccountContext {
    return { key: this.identity(), generation: this.#connection.generation };
  }

  isCurrent({ key, generation }: AccountContext): boolean {
    return generation === this.#connection.generation && key === this.identity();
  }

  /** Throws unless the context is the current one. */
  requireContext(context: AccountContext): void {
    if (!this.isCurrent(context))
      throw new Error("The connected account changed. Your previous account data is preserved.");
  }

  /** Why work that runs by itself should leave the credential store alone for now. */
  get refusal(): Error | undefined {
    return this.#config && this.vault.refusal;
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
    await file.read();
    if (file === this.#local) await takeInConflictCopies(file);
    const account = new Account(this, file, { context, server: this.#config?.origin });
    account.assertOpen();
    return account;
  }

  #fileOf(key: string): AccountFile {
    if (key === "local") return this.#local;
    const file = path.join(this.folder, `organizer-${key}.bin`);
    if (this.#paired?.path !== file) this.#paired = new AccountFile(file, this.vault);
    return this.#paired;
  }

  /** A letter that was begun without an account, and leaves from one. */
  forgetLocalDraft(id: string): Promise<void> {
    return this.#local.change(({ mail }) => {
      const others = mail.drafts.filter((draft) => draft.id !== id);
      if (others.length < mail.drafts.length) mail.drafts = others;
    });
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
    await Promise.all([this.#local.ended(), this.#paired?.ended()]);
  }
}
