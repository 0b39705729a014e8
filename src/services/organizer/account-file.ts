// The file of one account, and what is in it. Changes run one after the other, and one that fails
// leaves neither memory nor file changed.

import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { isSameFile, readRegularFile, type FileStamp } from "../../core/files/read-regular-file";
import { stageFile } from "../../core/files/stage-file";
import { syncFolder } from "../../core/files/sync-folder";
import { cacheOf } from "./cache-text";
import { fittingText } from "./make-room";
import { emptyCache, type CacheEdit, type OrganizerCache } from "./organizer-cache";

const largestFile = 32 * 1024 * 1024; // bytes

/** What the user's credential store seals. */
export type Vault = {
  /** A text, or its bytes. */
  seal(text: string | Uint8Array): Promise<Uint8Array>;
  unseal(bytes: Uint8Array): Promise<string>;
};

const inTheClear: Vault = {
  seal: async (text) => Buffer.from(text),
  unseal: async (bytes) => Buffer.from(bytes).toString(),
};

export class AccountFile {
  /** Shown with everything of the account: what its last sync came to. */
  status = "";
  /** The address of the account's server, once that was connected. It is kept with every change. */
  server: string | undefined;

  readonly path: string;
  readonly #vault: Vault;
  #cache = emptyCache;
  /** The file as it was last read or written; nothing while there is none. */
  #stamp: FileStamp | undefined;
  #reading: Promise<void> | undefined;
  /** The end of the latest change. Never fails. */
  #lastChange: Promise<unknown> = Promise.resolve();

  constructor(path: string, vault = inTheClear) {
    this.path = path;
    this.#vault = vault;
  }

  /** As it was read last. */
  get cache(): OrganizerCache {
    return this.#cache;
  }

  /** Whether no other file has taken the place of the one last read or written. */
  get #isUntouched(): boolean {
    const found = entryAt(this.path);
    return !found || (this.#stamp !== undefined && isSameFile(found, this.#stamp));
  }

  async read(): Promise<void> {
    if (this.#isUntouched) return;
    this.#reading ??= this.#read().finally(() => (this.#reading = undefined));
    return this.#reading;
  }

  async #read() {
    const stamp = entryAt(this.path);
    if (!stamp?.isFile() || stamp.size > largestFile)
      throw new Error("The organizer cache is invalid. Your files are preserved.");
    const bytes = readRegularFile(this.path, { maxBytes: largestFile, expected: stamp });
    this.#cache = cacheOf(await this.#vault.unseal(bytes));
    this.#stamp = stamp;
  }

  change<Result>(action: (cache: CacheEdit) => Result): Promise<Result> {
    const done = this.#lastChange.then(() => this.#change(action));
    this.#lastChange = done.catch(() => {});
    return done;
  }

  async #change<Result>(action: (cache: CacheEdit) => Result): Promise<Result> {
    for (;;) {
      await this.read();
      const { server = this.#cache.server } = this;
      const edit: CacheEdit = { ...this.#cache, server, mail: { ...this.#cache.mail } };
      const result = action(edit);
      if (saysTheSame(this.#cache, edit)) {
        this.#cache = edit;
        return result;
      }
      if (await this.#write(edit)) return result;
    }
  }

  /** Answers false, with nothing written, when the file was replaced meanwhile. */
  async #write(cache: OrganizerCache): Promise<boolean> {
    const basis = this.#stamp;
    const { kept, text } = fittingText(cache);
    const bytes = await this.#vault.seal(text);
    try {
      const staged = await stageFile(this.path, bytes);
      try {
        // What took its place may have been read already, but the cache doesn't rest on that.
        if (this.#stamp !== basis || !this.#isUntouched) return false;
        staged.publish();
        this.#cache = kept;
        this.#stamp = entryAt(this.path);
        syncFolder(path.dirname(this.path)); // or a power cut would bring the old one back
        return true;
      } finally {
        staged.discard();
      }
    } catch (error) {
      throw explained(error, "Your earlier data is still there.");
    }
  }

  /** When all changes so far are on the disk. */
  async ended(): Promise<void> {
    await this.#lastChange;
  }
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
