// The file of one account, and what is in it. Changes run one after the other, and one that fails
// leaves neither memory nor file changed.

import path from "node:path";
import { setImmediate as othersTurn } from "node:timers/promises";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { isSameFile, readRegularFile, type FileStamp } from "../../core/files/read-regular-file";
import { stageFile } from "../../core/files/stage-file";
import { syncFolder } from "../../core/files/sync-folder";
import { cacheOf } from "./cache-text";
import { fittingText } from "./make-room";
import { emptyCache, type CacheEdit, type OrganizerCache } from "./organizer-cache";
import type { Vault } from "./patient-vault";

const largestFile = 32 * 1024 * 1024; // bytes

/** Throws once nothing more may be written. */
type Guard = () => void;

/** A cache with what it lacked. `clear` takes that away where it was, once the cache is written. */
export type Completed = { whole: OrganizerCache; clear?: () => void };

export class AccountFile {
  /** Shown with everything of the account: what its last sync came to. */
  status = "";

  readonly #file: string;
  readonly #vault: Vault;
  #cache = emptyCache;
  /** The file as it was last read or written; nothing while there is none. */
  #stamp: FileStamp | undefined;
  #isRead = false;
  #reading: Promise<void> | undefined;
  /** The end of the latest change. Never fails. */
  #lastChange: Promise<unknown> = Promise.resolve();

  constructor(file: string, vault: Vault) {
    this.#file = file;
    this.#vault = vault;
  }

  /** As it was read last. */
  get cache(): OrganizerCache {
    return this.#cache;
  }

  get isOnDisk(): boolean {
    return this.#stamp !== undefined;
  }

  /** Whether no other file has taken the place of the one last read or written. */
  get isUntouched(): boolean {
    const found = entryAt(this.#file);
    return !found || (this.#stamp !== undefined && isSameFile(found, this.#stamp));
  }

  /** Somebody else has written it since it was read. */
  get hasNews(): boolean {
    return this.#isRead && !this.isUntouched;
  }

  async read(): Promise<void> {
    if (this.#isRead && this.isUntouched) return;
    this.#reading ??= this.#read().finally(() => (this.#reading = undefined));
    return this.#reading;
  }

  async #read() {
    const { cache, stamp } = await readCache(this.#file, this.#vault);
    const { whole, clear } = await this.completed(cache);
    this.#cache = whole;
    this.#stamp = stamp;
    this.#isRead = true;
    if (clear) this.#writeSoon(clear);
  }

  protected async completed(cache: OrganizerCache): Promise<Completed> {
    return { whole: cache };
  }

  /** Somebody removed the file, but nobody here the appointments in it. */
  bringBack(): void {
    if (!this.#stamp || entryAt(this.#file)) return;
    this.#stamp = undefined;
    this.#writeSoon();
  }

  /** `next` follows once the file is there. */
  #writeSoon(next = () => {}) {
    this.#lastChange = this.#lastChange
      .then(() => this.write(this.#cache, () => {}))
      .then((isWritten) => (isWritten ? next() : undefined))
      .catch((error: Error) => (this.status = error.message));
  }

  change<Result>(action: (cache: CacheEdit) => Result, guard: Guard): Promise<Result> {
    return this.unchanged(() => this.#change(action, guard));
  }

  /** No other change begins before the work has ended. */
  unchanged<Result>(work: () => Promise<Result>): Promise<Result> {
    const done = this.#lastChange.then(work);
    this.#lastChange = done.catch(() => {});
    return done;
  }

  async #change<Result>(action: (cache: CacheEdit) => Result, guard: Guard): Promise<Result> {
    for (;;) {
      guard();
      await this.read();
      guard();
      const edit: CacheEdit = { ...this.#cache, mail: { ...this.#cache.mail } };
      const result = action(edit);
      if (saysTheSame(this.#cache, edit)) {
        this.#cache = edit;
        return result;
      }
      if (await this.write(edit, guard)) return result;
    }
  }

  /** Answers false, with nothing written, when the file was replaced meanwhile. */
  protected async write(cache: OrganizerCache, guard: Guard): Promise<boolean> {
    const basis = this.#stamp;
    const { kept, text } = await fittingText(cache);
    await othersTurn();
    guard();
    const bytes = await this.#vault.seal(text);
    guard();
    try {
      const staged = await stageFile(this.#file, bytes);
      try {
        guard();
        // What took its place may have been read already, but the cache doesn't rest on that.
        if (this.#stamp !== basis || !this.isUntouched) return false;
        staged.publish();
        this.#cache = kept;
        this.#stamp = entryAt(this.#file);
        syncFolder(path.dirname(this.#file)); // or a power cut would bring the old one back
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

export async function readCache(
  file: string,
  vault: Vault,
): Promise<{ cache: OrganizerCache; stamp: FileStamp | undefined }> {
  const stamp = entryAt(file);
  if (!stamp) return { cache: emptyCache, stamp };
  if (!stamp.isFile() || stamp.size > largestFile)
    throw new Error("The organizer cache is invalid. Your files are preserved.");
  const bytes = readRegularFile(file, { maxBytes: largestFile, expected: stamp });
  const text = await vault.unseal(bytes);
  await othersTurn(); // each step may take its time with a full cache
  return { cache: await cacheOf(text), stamp };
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
