// Checks a record of the journal, which lies where users and other programs can reach it.
// What passes here names only places inside the workspace. Whether a link stands on the way
// to one, each step sees for itself: an item of the Trash must not stop all other actions
// because the folder that it came from is a link by now.

import { isOperationPath } from "../../core/files/operation-path";
import { isWorkspaceName, isWorkspacePath, longestPath } from "../../core/model/workspace-path";
import type { LocalSyncChange } from "../../core/services/workspace";
import { isId } from "../../core/store/version-history";
import { isAtOrBelow } from "../sync-rules";
import { takeTurns } from "../turns";
import { validateWorkspaceHistory } from "./check-history";
import type { HistoryPlaces } from "./history-relocation";
import type { OperationKind, OperationState, WorkspaceOperation } from "./workspace-operation";

const mostFiles = 200_000;

const kinds: Record<OperationKind, true> = {
  move: true,
  trash: true,
  restore: true,
  copy: true,
  mkdir: true,
};

const states: Record<OperationState, true> = {
  staging: true,
  incomplete: true,
  prepared: true,
  moved: true,
  complete: true,
  trashed: true,
  restored: true,
  cancelled: true,
  attention: true,
};

export async function checkOperation(
  store: HistoryPlaces,
  value: unknown,
  id: string,
): Promise<WorkspaceOperation> {
  const record = value as WorkspaceOperation;
  const { privatePayloads } = record ?? {};
  const isRecord =
    record?.version === 1 &&
    record.id === id &&
    Object.hasOwn(kinds, record.kind) &&
    Object.hasOwn(states, record.state) &&
    typeof record.directory === "boolean" &&
    /^\d+:\d+$/.test(record.identity) &&
    Array.isArray(privatePayloads) &&
    privatePayloads.length <= 2 &&
    privatePayloads.every((payload) => isOperationPath(payload, [payload])) &&
    isOperationPath(record.source, privatePayloads) &&
    isOperationPath(record.destination, privatePayloads) &&
    [record.capture, record.recovery].every(
      (place) => place === undefined || isOperationPath(place, [place]),
    );
  if (!isRecord) throw new Error("Invalid file-operation record.");

  if (record.history) await validateWorkspaceHistory(store, record.history, record);
  if (record.restoreId !== undefined && !isId(record.restoreId))
    throw new Error("Invalid Trash restore record.");
  if (!Number.isSafeInteger(record.created) || record.created < 0)
    throw new Error("Invalid local operation date.");
  if (record.original !== undefined && !isWorkspacePath(record.original))
    throw new Error(`Unsafe or unsupported file name: ${String(record.original)}`);
  if (record.syncStateKey !== undefined || record.syncChange !== undefined)
    await checkChange(record);
  return record;
}

async function checkChange(record: WorkspaceOperation) {
  const { id, kind, source, original, destination, syncStateKey, syncChange: change } = record;
  const isOfRecord =
    /^sync-[0-9a-f]{24}\.json$/.test(syncStateKey ?? "") &&
    change?.id === id &&
    change.kind === kind &&
    change.source === (kind === "restore" ? original : source) &&
    change.destination === (kind === "trash" ? null : destination) &&
    Array.isArray(change.files) &&
    change.files.length <= mostFiles;
  if (!isOfRecord) throw new Error("Invalid committed synchronization scope.");
  if (!isWorkspacePath(change.source))
    throw new Error(`Unsafe or unsupported file name: ${String(change.source)}`);
  await checkFiles(change);
}

/** Most files share their folder with others, so each folder's path is checked once. */
async function checkFiles({ source, files }: LocalSyncChange) {
  const turn = takeTurns();
  const folders = new Set([source.slice(0, Math.max(0, source.lastIndexOf("/")))]);
  const isFolder = (folder: string): boolean => {
    if (folders.has(folder)) return true;
    const isSafe = isSafePath(folder);
    if (isSafe) folders.add(folder);
    return isSafe;
  };
  const isSafePath = (path: string): boolean => {
    const end = path.lastIndexOf("/");
    return isWorkspaceName(path.slice(end + 1)) && (end < 0 || isFolder(path.slice(0, end)));
  };
  for (const file of files) {
    await turn();
    if (typeof file !== "string" || !isAtOrBelow(file, source))
      throw new Error("Invalid committed synchronization file.");
    if (file.length > longestPath || !isSafePath(file))
      throw new Error(`Unsafe or unsupported file name: ${file}`);
  }
}
