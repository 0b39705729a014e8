// File actions that the server doesn't know of yet. Each file that both sides have gets a
// receipt of where it was and where it is now, so that the next cycle can move or delete
// it there, too, in place of taking it for a lost file and a new one.

import { safePath } from "../../core/files/safe-path";
import type { SyncRule } from "../../core/model/connection-view";
import { isRecord } from "../../core/model/is-record";
import type { LocalSyncChange } from "../../core/services/workspace";
import { isFolderPath } from "../folder-path";
import { isAtOrBelow, modeFor, ruleFor } from "../sync-rules";
import { isRevision, isServerId } from "./file-list";
import { folderMoveRequestLimit, mostMovedRows } from "./folders/folder-move-request";
import type { SyncMemory } from "./sync-memory";
import type { FileBase, LocalOperationReceipt } from "./sync-state";

const mostReceipts = 100_000;
const mostFiles = 200_000;
/** What a file takes in the request of a folder move besides its path, in bytes. */
const rowWithoutPath = 200;

export function readLocalOperations(
  value: unknown,
  root: string,
): Record<string, LocalOperationReceipt> {
  if (value === undefined) return {};
  if (!isRecord(value) || Object.keys(value).length > mostReceipts)
    throw new Error("Invalid local sync operation state. Your files are preserved.");
  const receipts = Object.entries(value).map(([source, receipt]) => {
    safePath(root, source);
    if (!isReceipt(receipt))
      throw new Error("Invalid local sync operation receipt. Your files are preserved.");
    const { operation, kind, destination, base, wasGone } = receipt;
    if (destination !== null) safePath(root, destination);
    const read = { operation, kind, destination, base: { ...base } };
    return [source, wasGone === true ? { ...read, wasGone } : read];
  });
  return Object.fromEntries(receipts);
}

function isReceipt(value: unknown): value is LocalOperationReceipt {
  if (!isRecord(value)) return false;
  const { operation, kind, destination, base } = value;
  const hasPlace = kind === "trash" ? destination === null : typeof destination === "string";
  return (
    isOperationId(operation) && (kind === "move" || kind === "trash") && hasPlace && validBase(base)
  );
}

function isOperationId(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f-]{36}$/.test(value);
}

export function validBase(value: unknown): value is FileBase {
  if (!isRecord(value)) return false;
  const { id, revision, hash } = value;
  return (
    isServerId(id) &&
    isRevision(revision) &&
    typeof hash === "string" &&
    /^[0-9a-f]{64}$/.test(hash)
  );
}

export function isSameBase(one: FileBase | undefined, other: FileBase): boolean {
  return one?.id === other.id && one.revision === other.revision && one.hash === other.hash;
}

type Notes = {
  memory: SyncMemory;
  root: string;
  selections: readonly SyncRule[];
  serverPath(path: string): string;
};

/** Notes what a file action did. It is done, so this takes it as it is. */
export function rememberLocalOperation(notes: Notes, change: LocalSyncChange): void {
  checkChange(notes.root, change);
  const { localOperations } = notes.memory;
  for (const [source, { receipt }] of receiptsAfter(notes, change)) {
    if (!receipt) localOperations.delete(source);
    else if (receipt.destination === null || isTwoWay(notes, receipt.destination))
      localOperations.set(source, receipt);
    // It has left sync, and the server's copy comes back to its old place.
    else notes.memory.forget(source);
  }
  notes.memory.save({ mustLast: true });
}

/** Throws where the next cycle couldn't carry a change to the server. Asked before it is made. */
export function assertFollows(notes: Notes, change: LocalSyncChange): void {
  checkChange(notes.root, change);
  let files = 0;
  let size = 0;
  for (const [source, { receipt, isCovered }] of receiptsAfter(notes, change)) {
    if (!isCovered || !receipt || receipt.destination === null) continue;
    if (!isTwoWay(notes, receipt.destination))
      throw staysInSync(source, receipt.destination, notes.selections);
    if (!isFolderPath(notes.serverPath(receipt.destination)))
      throw new Error(
        "Choose a shorter name or fewer folder levels: your server can’t hold this path.",
      );
    files += 1;
    size += rowWithoutPath + Buffer.byteLength(source);
  }
  const isFolder = change.files.some((file) => file !== change.source);
  if (
    isFolder &&
    change.kind === "move" &&
    (files > mostMovedRows || size > folderMoveRequestLimit)
  )
    throw new Error("Move a smaller folder tree; its metadata exceeds 5 MiB.");
}

function checkChange(root: string, { id, kind, source, destination, files }: LocalSyncChange) {
  const isKnown = kind === "move" || kind === "trash" || kind === "restore";
  if (!isOperationId(id) || !isKnown || !Array.isArray(files) || files.length > mostFiles)
    throw new Error("Invalid committed local sync change.");
  safePath(root, source);
  if (kind !== "trash") safePath(root, destination!);
  if (!files.every((file) => typeof file === "string" && isAtOrBelow(file, source)))
    throw new Error("Invalid local sync change scope.");
}

/** The receipts that a change adds, alters or, without a new one, ends. */
function* receiptsAfter(
  { memory, selections }: Notes,
  { id: operation, kind, source, destination, files }: LocalSyncChange,
): Generator<[string, { receipt?: LocalOperationReceipt; isCovered: boolean }]> {
  const covered = new Set(files);
  const placeOf = (file: string) =>
    kind === "trash" ? null : destination! + file.slice(source.length);
  const after = (receipt: LocalOperationReceipt, place: string | null): LocalOperationReceipt => ({
    ...receipt,
    operation,
    kind: place === null ? "trash" : "move",
    destination: place,
  });

  for (const [from, receipt] of [...memory.localOperations]) {
    const { destination: now, wasGone } = receipt;
    const isTakenBack = kind === "restore" && receipt.kind === "trash" && covered.has(from);
    const isCovered = isTakenBack || (now !== null && covered.has(now));
    // What was gone from a folder is none of its files, and still belongs to it.
    const goesAlong = wasGone && now !== null && kind !== "restore" && isAtOrBelow(now, source);
    if (!isCovered && !goesAlong) continue;
    const place = placeOf(now ?? from);
    // Back where the server has it, there is nothing left to tell.
    yield [from, { isCovered, ...(place !== from && { receipt: after(receipt, place) }) }];
  }
  if (kind === "restore") return;
  for (const file of covered.has(source) ? covered : memory.files.keys()) {
    const known = memory.files.get(file);
    if (!isAtOrBelow(file, source) || !validBase(known) || modeFor(file, selections) !== "two-way")
      continue;
    // What stands there now is another file than the one that the receipt tells of.
    if (memory.localOperations.has(file)) continue;
    const { id, revision, hash } = known;
    const place = placeOf(file);
    const isCovered = covered.has(file);
    const base = { id, revision, hash };
    const receipt = { operation, base, ...(!isCovered && { wasGone: true }) };
    const noted = after(receipt as LocalOperationReceipt, place);
    yield [file, { isCovered, ...(place !== file && { receipt: noted }) }];
  }
}

function staysInSync(source: string, destination: string, selections: readonly SyncRule[]): Error {
  const { path } = ruleFor(destination, selections) ?? { path: "" };
  const place = path ? `“${path}”` : "this place";
  return new Error(
    `“${source}” is synced with your server, and the sync rule for ${place} doesn’t allow that. Change the rule in the connection settings, or copy the file instead of moving it.`,
  );
}

function isTwoWay({ selections }: Notes, path: string): boolean {
  return modeFor(path, selections) === "two-way";
}
