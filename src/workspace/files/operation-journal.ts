// The journal of the file actions: one record for each in the data directory. Those of
// items in the Trash stay there for as long as the items do, so each is read only once.

import { lstatSync, readFileSync, realpathSync, renameSync } from "node:fs";
import path from "node:path";
import { removeUnfinishedFiles } from "../../core/files/atomic-file";
import { entryAt } from "../../core/files/entry-at";
import { stageFile } from "../../core/files/stage-file";
import { syncFolder } from "../../core/files/sync-folder";
import { isId } from "../../core/store/version-history";
import { entryIdentity } from "../entry-identity";
import { folderNames } from "../folder-names";
import { takeTurns } from "../turns";
import { checkOperation } from "./check-operation";
import type { HistoryPlaces } from "./history-relocation";
import { privateHistoryDirectory } from "./private-history-directory";
import type { WorkspaceOperation } from "./workspace-operation";

const largestRecord = 17 * 1024 * 1024; // bytes
const roomToFinish = 4_096; // bytes, for what is still to be noted once the files have moved
const recordFile = /^([0-9a-f-]{36})\.json$/;

export type JournalPlaces = HistoryPlaces & { dataDirectory: string };

/** A record without its long lists. */
export type JournalEntry = {
  operation: Omit<WorkspaceOperation, "history" | "syncChange">;
  /** It has a change that sync doesn't know of. */
  hasChange: boolean;
  /** Of the record's file, in bytes. */
  size: number;
};

export class OperationJournal {
  readonly #store: JournalPlaces;
  readonly #folder: string;
  readonly #identities: ReadonlyMap<string, string>;
  /** By id, as far as they were read or written. Nobody else writes records meanwhile. */
  readonly #known = new Map<string, JournalEntry>();

  constructor(store: JournalPlaces) {
    const { workspace, dataDirectory, recoveryDirectory } = store;
    this.#store = store;
    this.#folder = privateHistoryDirectory(dataDirectory, "file-operations");
    removeUnfinishedFiles(this.#folder);
    privateHistoryDirectory(dataDirectory, path.relative(dataDirectory, recoveryDirectory));
    this.#identities = new Map(
      [workspace, dataDirectory, recoveryDirectory, this.#folder].map((folder) => [
        folder,
        entryIdentity(lstatSync(folder, { bigint: true })),
      ]),
    );
  }

  /** Fails when one of the folders is no longer the one that stood there at the start. */
  guard(): void {
    for (const [folder, identity] of this.#identities) {
      const status = lstatSync(folder, { bigint: true, throwIfNoEntry: false });
      const isSame =
        status?.isDirectory() &&
        entryIdentity(status) === identity &&
        realpathSync.native(folder) === folder;
      if (!isSame)
        throw new Error(
          folder === this.#store.workspace
            ? "The local workspace changed. Your files are preserved."
            : "Private file-operation storage changed. Your files are preserved.",
        );
    }
  }

  /** Afterwards the record outlasts a power cut. */
  async write(record: WorkspaceOperation): Promise<void> {
    await this.#writeJson(record, JSON.stringify(record));
  }

  /** Before anything moves: a record that is wrong or too large could not be read again. */
  async begin(record: WorkspaceOperation): Promise<void> {
    await checkOperation(this.#store, record, record.id);
    const json = JSON.stringify(record);
    if (Buffer.byteLength(json) > largestRecord - roomToFinish)
      throw new Error("This folder has too many long file names. Move smaller folders instead.");
    await this.#writeJson(record, json);
  }

  async read(id: string): Promise<WorkspaceOperation> {
    this.guard();
    if (!isId(id)) throw new Error("Choose a file operation from this computer.");
    const file = this.#fileOf(id);
    const status = lstatSync(file);
    if (!status.isFile() || status.size > largestRecord)
      throw new Error("The file-operation record is unavailable.");
    return checkOperation(this.#store, JSON.parse(readFileSync(file, "utf8")), id);
  }

  has(id: string): boolean {
    return isId(id) && entryAt(this.#fileOf(id)) !== undefined;
  }

  /** All records in the journal, and the ids of those that are damaged, or can't be read now. */
  async entries(): Promise<{
    entries: JournalEntry[];
    damaged: string[];
    unreadable: string[];
  }> {
    this.guard();
    const entries: JournalEntry[] = [];
    const [damaged, unreadable]: string[][] = [[], []];
    const turn = takeTurns();
    for (const name of folderNames(this.#folder)) {
      const id = recordFile.exec(name)?.[1];
      if (!id) continue;
      await turn();
      try {
        if (!this.#known.has(id)) {
          const entry = entryOf(await this.read(id), lstatSync(this.#fileOf(id)).size);
          // An action may have written it by now.
          if (!this.#known.has(id)) this.#known.set(id, entry);
        }
        entries.push(this.#known.get(id)!);
      } catch (error) {
        console.error(error);
        const isRefused = (error as NodeJS.ErrnoException).syscall !== undefined;
        (isRefused ? unreadable : damaged).push(id);
      }
    }
    return { entries, damaged, unreadable };
  }

  /** Takes a finished record out of the journal, unless sync still has to hear of its change. */
  archive({ id, state, syncStateKey, syncRecorded }: WorkspaceOperation): void {
    const isFinished = ["complete", "cancelled", "restored"].includes(state);
    if (isFinished && (!syncStateKey || syncRecorded)) this.putAside(id);
  }

  /** Among the finished records, which nobody reads any more. */
  putAside(id: string): void {
    this.guard();
    const completed = privateHistoryDirectory(this.#folder, "completed");
    renameSync(this.#fileOf(id), path.join(completed, `${id}.json`));
    this.#known.delete(id);
  }

  async #writeJson(record: WorkspaceOperation, json: string) {
    this.guard();
    const bytes = Buffer.from(json);
    (await stageFile(this.#fileOf(record.id), bytes)).publish();
    this.#known.set(record.id, entryOf(record, bytes.length));
    syncFolder(this.#folder);
  }

  #fileOf(id: string): string {
    return path.join(this.#folder, `${id}.json`);
  }
}

function entryOf(record: WorkspaceOperation, size: number): JournalEntry {
  const { history: _, syncChange, ...operation } = record;
  return { operation, hasChange: syncChange !== undefined && !operation.syncRecorded, size };
}
