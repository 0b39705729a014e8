// The life of a file action from the moment when all its checks have passed: it is written
// down, moves, and takes its versions and the news for sync along. After a crash at any
// step the journal tells what was about to happen, and where the entry is tells how far it
// came. Other programs save, move and remove the same files at any moment: whatever they have
// left, each action comes to an end by itself, and none stops those that follow.

import { mkdirSync, rmSync, rmdirSync } from "node:fs";
import path from "node:path";
import { makeFolder } from "../../core/files/make-folder";
import { isOperationPath, operationPath } from "../../core/files/operation-path";
import { quietly } from "../../core/files/quietly";
import { syncFolder } from "../../core/files/sync-folder";
import type { WorkspaceActionResult } from "../../core/model/workspace-files";
import type { Check, Remember } from "../../core/services/workspace";
import { entryIdentity } from "../entry-identity";
import { captureFor, type MoveEntry } from "../helpers/move-entry";
import { heldPlace, isAt, isTaken, statusAt } from "./entry-place";
import { assertTree, filesOf, type EntryTree } from "./entry-tree";
import {
  assertWorkspaceHistory,
  finishWorkspaceHistory,
  hasBegunHistory,
  prepareWorkspaceHistory,
} from "./history-relocation";
import { closedSelection, type OpenFiles } from "./open-files";
import { OperationJournal, type JournalEntry, type JournalPlaces } from "./operation-journal";
import { isUnderWay, payloadOf, type WorkspaceOperation } from "./workspace-operation";

/** How an action ended: it has happened, or everything is as it was. */
type Outcome = "done" | "undone";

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
    let endCopiedRules: (() => void) | undefined;
    try {
      if (kind === "move") endCopiedRules = remember?.copyRules(source, destination);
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
      const { recovery, code } = error as { recovery?: string; code?: string };
      if (recovery) await this.journal.write({ ...record, state: "attention", recovery });
      // It has moved, and another program has been faster than the last look at it.
      if (code === "WORKSPACE_MOVE_CHANGED")
        await this.journal.write({ ...record, state: "moved" });
      // A helper that ended too early to tell may have done its work all the same.
      const outcome = await this.settle(id, remember);
      if (outcome === "done") return result;
      if (outcome === "undone") endCopiedRules?.();
      throw error;
    }
    const moved: WorkspaceOperation = { ...record, state: "moved" };
    await this.journal.write(moved);
    await this.#finish(moved, remember);
    return result;
  }

  async needsRecovery(stateKey: string | null): Promise<boolean> {
    const { entries, damaged, unreadable } = await this.journal.entries();
    const isInDoubt = damaged.length + unreadable.length > 0;
    return isInDoubt || entries.some((entry) => isUnsettled(entry, stateKey));
  }

  /** Oldest first. Answers the ids of those that the system doesn't let settle now. */
  async recover(remember?: Remember): Promise<string[]> {
    const { entries, damaged, unreadable } = await this.journal.entries();
    for (const id of damaged) await this.#replaceDamaged(id);
    const unsettled = entries
      .filter((entry) => isUnsettled(entry, remember?.stateKey ?? null))
      .sort(
        ({ operation: one }, { operation: other }) =>
          one.created - other.created || (one.id < other.id ? -1 : 1),
      );
    const issues = [...unreadable];
    for (const { operation } of unsettled)
      if (!(await this.settle(operation.id, remember))) issues.push(operation.id);
    return issues;
  }

  /** Brings one operation to its end, or back to its beginning. */
  async settle(id: string, remember?: Remember): Promise<Outcome | undefined> {
    try {
      const record = await this.journal.read(id);
      if (isUnderWay(record)) return await this.#bringToEnd(record, remember);
      this.journal.archive(await this.#tellSync(record, remember));
      return record.state === "cancelled" ? "undone" : "done";
    } catch (error) {
      // Nothing is wrong with the operation, and its user can make room.
      if (isDiskFull(error)) throw error;
      console.error(error);
      return undefined;
    }
  }

  async #bringToEnd(record: WorkspaceOperation, remember?: Remember): Promise<Outcome> {
    const { workspace } = this.#documents;
    const { state, source, destination } = record;
    if (state !== "staging" && (await isAt(workspace, destination, record))) {
      this.#removeOtherNames(destination, record);
      return this.#finish(record, remember);
    }
    const hasBegun = hasBegunHistory(this.#documents, record.history);
    if (!hasBegun && (await isAt(workspace, source, record))) {
      this.#removeOtherNames(source, record);
      return this.#cancel(record);
    }
    const held = await heldPlace(workspace, record);
    if (held) return this.#release(held, record, remember);
    // Another program has replaced the entry or taken it away, before the move or after it.
    const isReplaced =
      (await isTaken(workspace, destination)) && !(await isTaken(workspace, source));
    const hasMoved = hasBegun || state === "moved" || isReplaced;
    return hasMoved ? this.#finish(record, remember) : this.#cancel(record);
  }

  /**
   * Takes an entry out of the private folder in which a move helper left it. It goes back
   * to its place. Where another one has taken that, it goes on to where it was to be, and
   * if there is one, too, into the Trash.
   */
  async #release(held: string, left: WorkspaceOperation, remember?: Remember): Promise<Outcome> {
    const { workspace } = this.#documents;
    const { id, source, destination } = left;
    const inTrash = payloadOf(id);
    const identity = entryIdentity(statusAt(workspace, held)!);
    const record: WorkspaceOperation = { ...left, identity, capture: held };
    const moveTo = async (place: string) => {
      const privatePayloads = [held, inTrash, ...left.privatePayloads];
      await this.#move(workspace, held, place, { privatePayloads }).catch(() => {});
      if (!(await isAt(workspace, place, { ...record, privatePayloads: [] }))) return false;
      this.#removeOtherNames(place, record);
      return true;
    };
    const folder = path.posix.dirname(path.posix.dirname(held));
    if (await moveTo(path.posix.join(folder, path.posix.basename(source))))
      return this.#cancel(record);
    if (await moveTo(destination)) return this.#finish(record, remember);
    const container = path.join(workspace, path.dirname(inTrash));
    makeFolder(container);
    if (!(await moveTo(inTrash))) {
      quietly(() => rmdirSync(container));
      throw new Error(`“${source}” is still held in ${held}.`);
    }
    await this.#keepInTrash(id, left.original ?? source);
    this.#removeEmptyFolders(record);
    return "undone";
  }

  /** Nobody can tell any more what a damaged record was about. Files that it held stay in the Trash. */
  async #replaceDamaged(id: string) {
    const held = statusAt(this.#documents.workspace, payloadOf(id));
    if (held)
      await this.#keepInTrash(id, held.isDirectory() ? "Recovered folder" : "Recovered file");
    else this.journal.putAside(id);
  }

  /** Makes an item of the Trash from what lies in the private folder of an operation. */
  async #keepInTrash(id: string, original: string) {
    const payload = payloadOf(id);
    const status = statusAt(this.#documents.workspace, payload)!;
    await this.journal.write({
      version: 1,
      id,
      kind: "trash",
      state: "trashed",
      source: original,
      original,
      destination: payload,
      privatePayloads: [payload],
      identity: entryIdentity(status),
      directory: status.isDirectory(),
      created: Date.now(),
    });
  }

  /** On some disks, a file has its new name before it loses the old one. A crash may leave both. */
  #removeOtherNames(place: string, { capture, privatePayloads }: WorkspaceOperation) {
    const { workspace } = this.#documents;
    const identityAt = (each: string) => {
      const status = statusAt(workspace, each);
      return status && entryIdentity(status);
    };
    for (const held of [capture, ...privatePayloads])
      if (held && held !== place && identityAt(held) === identityAt(place))
        rmSync(path.join(workspace, held));
  }

  async #cancel(record: WorkspaceOperation): Promise<Outcome> {
    const { workspace } = this.#documents;
    const { kind, source } = record;
    // There is nothing in a new folder that anybody could miss.
    if (kind === "mkdir") quietly(() => rmdirSync(path.join(workspace, source)));
    const isBegun = ["copy", "mkdir"].includes(kind);
    const isKept = isBegun && statusAt(workspace, source) !== undefined;
    const state = isKept ? "incomplete" : "cancelled";
    await this.#close({ ...record, state, syncRecorded: true });
    return "undone";
  }

  async #finish(record: WorkspaceOperation, remember?: Remember): Promise<Outcome> {
    if (record.kind === "move") remember?.moveRules(record.source, record.destination);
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
    return "done";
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

/** Items of the Trash, and changes that belong to an earlier pairing, may stay as they are. */
function isUnsettled({ operation, hasChange }: JournalEntry, stateKey: string | null): boolean {
  if (isUnderWay(operation)) return true;
  if (hasChange) return operation.syncStateKey === stateKey;
  return !["trashed", "incomplete"].includes(operation.state);
}
