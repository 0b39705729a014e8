// The life of a file action from the moment when all its checks have passed: it is written
// down, moves, and takes its versions and the news for sync along. After a crash at any
// step the journal tells what was about to happen, and where the entry is tells how far it
// came. Nothing is decided from the record alone.

import { lstatSync, mkdirSync, rmSync, rmdirSync } from "node:fs";
import path from "node:path";
import { isOperationPath, operationPath } from "../../core/files/operation-path";
import { quietly } from "../../core/files/quietly";
import { syncFolder } from "../../core/files/sync-folder";
import type { WorkspaceActionResult } from "../../core/model/workspace-files";
import type { Check, Remember } from "../../core/services/workspace";
import { entryIdentity } from "../entry-identity";
import { exactEntry } from "../folder-names";
import { captureFor, type MoveEntry } from "../helpers/move-entry";
import { assertTree, filesOf, type EntryTree } from "./entry-tree";
import {
  assertWorkspaceHistory,
  finishWorkspaceHistory,
  hasBegunHistory,
  prepareWorkspaceHistory,
} from "./history-relocation";
import { closedSelection, type OpenFiles } from "./open-files";
import { OperationJournal, type JournalEntry, type JournalPlaces } from "./operation-journal";
import type { WorkspaceOperation } from "./workspace-operation";

const mostUnsettled = 10_000;
const largestUnsettled = 128 * 1024 * 1024; // bytes of their records

export type Documents = JournalPlaces & { sessions: OpenFiles };

export class JournaledMoves {
  readonly journal: OperationJournal;
  readonly #documents: Documents;
  readonly #move: MoveEntry;

  constructor(documents: Documents, move: MoveEntry) {
    this.#documents = documents;
    this.#move = move;
    this.journal = new OperationJournal(documents);
  }

  /** Does what the record says. `tree` is the source as it was checked. */
  async commit(
    prepared: WorkspaceOperation,
    tree: EntryTree,
    check: Check,
    remember?: Remember,
  ): Promise<WorkspaceActionResult> {
    const { workspace, sessions } = this.#documents;
    const { id, kind, source, destination, privatePayloads } = prepared;
    const moving = { files: filesOf(tree, source), saves: tree.saves.map((save) => source + save) };
    const history = await prepareWorkspaceHistory(this.#documents, moving, prepared);
    const capture = captureFor(source);
    const record: WorkspaceOperation = { ...prepared, history, ...(capture && { capture }) };
    const ends = [source, destination].map((place) =>
      operationPath(workspace, place, privatePayloads),
    );
    const isTrashed = kind === "trash";
    const result = { path: isTrashed ? null : destination, trashed: isTrashed, id };
    await this.journal.begin(record);
    try {
      if (isTrashed) {
        mkdirSync(path.dirname(ends[1]!), { mode: 0o700 });
        syncFolder(workspace);
      }
      await this.#move(workspace, source, destination, {
        privatePayloads,
        capture,
        assertCurrent: async () => {
          await check();
          this.journal.guard();
          closedSelection(sessions, ends);
        },
        assertReady: async () => {
          await assertTree(tree, check);
          await assertWorkspaceHistory(this.#documents, history);
        },
      });
    } catch (error) {
      const { recovery } = error as { recovery?: string };
      if (recovery) await this.journal.write({ ...record, state: "attention", recovery });
      // A helper that ended too early to tell may have done its work all the same.
      if ((await this.settle(id, remember)) && (await this.#isAt(destination, record)))
        return result;
      throw error;
    }
    const moved: WorkspaceOperation = { ...record, state: "moved" };
    await this.journal.write(moved);
    await this.#finish(moved, remember);
    return result;
  }

  async needsRecovery(stateKey: string | null): Promise<boolean> {
    const { entries, unreadable } = await this.journal.entries();
    return unreadable.length > 0 || entries.some((entry) => isUnsettled(entry, stateKey));
  }

  /** Oldest first. Answers the ids of those that can't be settled now. */
  async recover(remember?: Remember): Promise<string[]> {
    const { entries, unreadable } = await this.journal.entries();
    const unsettled = entries
      .filter((entry) => isUnsettled(entry, remember?.stateKey ?? null))
      .sort(
        ({ operation: one }, { operation: other }) =>
          one.created - other.created || (one.id < other.id ? -1 : 1),
      );
    if (unsettled.length > mostUnsettled)
      throw new Error("The local operation journal needs attention before more files can move.");
    const issues = [...unreadable];
    let size = 0;
    for (const { operation, size: own } of unsettled) {
      size += own;
      const { id } = operation;
      if (size > largestUnsettled || !(await this.settle(id, remember))) issues.push(id);
    }
    return issues;
  }

  /** Brings one operation to its end, or back to its beginning. */
  async settle(id: string, remember?: Remember): Promise<boolean> {
    try {
      const record = await this.journal.read(id);
      if (isUnderWay(record)) return await this.#bringToEnd(record, remember);
      this.journal.archive(await this.#tellSync(record, remember));
      return true;
    } catch (error) {
      // Nothing is wrong with the operation, and its user can make room.
      if (isDiskFull(error)) throw error;
      console.error(error);
      return false;
    }
  }

  async #bringToEnd(record: WorkspaceOperation, remember?: Remember): Promise<boolean> {
    const { state, source, destination } = record;
    if (state !== "staging" && (await this.#isAt(destination, record))) {
      await this.#removeOtherNames(destination, record);
      await this.#finish(record, remember);
      return true;
    }
    if ((await this.#isAt(source, record)) && !hasBegunHistory(this.#documents, record.history)) {
      await this.#removeOtherNames(source, record);
      await this.#cancel(record);
      return true;
    }
    for (const held of [record.capture, record.recovery])
      if (held && (await this.#isAt(held, record))) return this.#release(held, record, remember);
    if (state !== "attention") await this.journal.write({ ...record, state: "attention" });
    return false;
  }

  /**
   * Takes an entry out of the private folder in which a move helper left it. It goes back
   * to its place. Where another one has taken that, it goes on to where it was to be.
   */
  async #release(held: string, record: WorkspaceOperation, remember?: Remember): Promise<boolean> {
    const { workspace } = this.#documents;
    const privatePayloads = [held, ...record.privatePayloads];
    const moveTo = async (place: string) => {
      await this.#move(workspace, held, place, { privatePayloads }).catch(() => {});
      if (!(await this.#isAt(place, record))) return false;
      await this.#removeOtherNames(place, record);
      return true;
    };
    if (await moveTo(record.source)) await this.#cancel(record);
    else if (await moveTo(record.destination)) await this.#finish(record, remember);
    else return false;
    return true;
  }

  /** On some disks, a file has its new name before it loses the old one. A crash may leave both. */
  async #removeOtherNames(place: string, record: WorkspaceOperation) {
    const { workspace } = this.#documents;
    for (const held of [record.capture, ...record.privatePayloads])
      if (held && held !== place && (await this.#isAt(held, record)))
        rmSync(path.join(workspace, held));
  }

  /** Whether the entry is there, under exactly this name. */
  async #isAt(place: string, record: WorkspaceOperation): Promise<boolean> {
    const { workspace } = this.#documents;
    const { identity, privatePayloads, capture, recovery } = record;
    const own = [...privatePayloads, capture, recovery].filter((each) => each !== undefined);
    const file = operationPath(workspace, place, own);
    const status = lstatSync(file, { bigint: true, throwIfNoEntry: false });
    const isSame = status !== undefined && entryIdentity(status) === identity;
    return isSame && exactEntry(workspace, place);
  }

  async #cancel(record: WorkspaceOperation) {
    const isNew = record.kind === "copy" || record.kind === "mkdir";
    await this.#close({
      ...record,
      state: isNew ? "incomplete" : "cancelled",
      syncRecorded: true,
    });
  }

  async #finish(record: WorkspaceOperation, remember?: Remember): Promise<void> {
    const told = await this.#tellSync(record, remember);
    if (record.history) await finishWorkspaceHistory(this.#documents, record.history);
    const finished = Date.now();
    // First, or a crash would leave an item in the Trash whose files are elsewhere.
    if (record.restoreId && this.journal.has(record.restoreId)) {
      const trashed = await this.journal.read(record.restoreId);
      await this.#close({ ...trashed, state: "restored", restored: finished });
    }
    const state = record.kind === "trash" ? "trashed" : "complete";
    await this.#close({ ...told, state, finished });
  }

  /** Hands the change over once, and never to another pairing than its own. */
  async #tellSync(record: WorkspaceOperation, remember?: Remember): Promise<WorkspaceOperation> {
    const { syncChange, syncRecorded, syncStateKey } = record;
    if (!syncChange || syncRecorded || !remember || syncStateKey !== remember.stateKey)
      return record;
    remember(syncChange);
    const told = { ...record, syncRecorded: true };
    await this.journal.write(told);
    return told;
  }

  /** The long lists have served their purpose, and the Trash may keep the record for years. */
  async #close({ history: _, ...record }: WorkspaceOperation) {
    const { syncChange, syncRecorded } = record;
    const closed =
      syncChange && syncRecorded ? { ...record, syncChange: { ...syncChange, files: [] } } : record;
    await this.journal.write(closed);
    this.journal.archive(closed);
    this.#removeEmptyFolders(record);
  }

  #removeEmptyFolders({ privatePayloads, capture, recovery }: WorkspaceOperation) {
    for (const payload of [...privatePayloads, capture, recovery])
      if (payload && isOperationPath(payload, [payload]))
        quietly(() => rmdirSync(path.dirname(path.join(this.#documents.workspace, payload))));
  }
}

function isDiskFull(error: unknown): boolean {
  const { code = "" } = error as NodeJS.ErrnoException;
  return code === "ENOSPC" || code === "EDQUOT";
}

function isUnderWay({ state }: Pick<WorkspaceOperation, "state">): boolean {
  return ["staging", "prepared", "moved", "attention"].includes(state);
}

/** Items of the Trash, and changes that belong to an earlier pairing, may stay as they are. */
function isUnsettled({ operation, hasChange }: JournalEntry, stateKey: string | null): boolean {
  if (isUnderWay(operation)) return true;
  if (hasChange) return operation.syncStateKey === stateKey;
  return !["trashed", "incomplete"].includes(operation.state);
}
