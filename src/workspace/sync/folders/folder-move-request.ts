// The move of a folder with everything in it, as one request. Client and server write it,
// and the proof that answers it, in exactly the same way, byte for byte: so the client can
// send a saved request again, and tell from three digests that the server moved just this
// tree and nothing else.

import { sha256 } from "../../../core/files/sha256";
import { isRecord } from "../../../core/model/is-record";
import { isFolderPath } from "../../folder-path";
import { isCount, isRevision, isServerId } from "../file-list";
import type { FolderMoveRequest } from "../server-rows";

const folderMoveRequestLimit = 5 * 1024 * 1024; // bytes of its JSON
const mostMovedRows = 10_000;
const folderMoveLifetimeMs = 30 * 24 * 60 * 60_000;
const latestTime = 8_640_000_000_000_000; // ms since 1970
const largestReceipt = 8_192; // bytes

type MovedFolder = FolderMoveRequest["folders"][number];
type MovedFile = FolderMoveRequest["files"][number];

type FolderMoveReceipt = {
  version: 2;
  operationId: string;
  requestSha256: string;
  expiresAt: number;
  source: string;
  destination: string;
  folderId: string;
  parentId: string | null;
  folderCount: number;
  foldersSha256: string;
  fileCount: number;
  filesSha256: string;
};

const requestFields = {
  version: (value: unknown) => value === 2,
  operationId: (value: unknown) =>
    typeof value === "string" &&
    /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/.test(value),
  issuedAt: (value: unknown) => isCount(value, latestTime - folderMoveLifetimeMs),
  source: isFolderPath,
  destination: isFolderPath,
  folderId: isServerId,
  sourceParentId: isIdOrNull,
  destinationParentId: isIdOrNull,
};
const folderFields = ["id", "path", "parentId"];
const fileFields = ["id", "revision", "path"];

/** The request in its one form, once all of it holds. */
export function canonicalFolderMoveRequest(body: unknown): FolderMoveRequest {
  const fields = Object.entries(requestFields);
  const isRequest =
    isRecord(body) &&
    hasOnly(body, [...Object.keys(requestFields), "folders", "files"]) &&
    fields.every(([name, isRight]) => isRight(body[name]));
  if (!isRequest) throw new Error("Invalid versioned folder move request.");
  const { folders, files } = body;
  if (!areRows(folders, folderFields) || !areRows(files, fileFields))
    throw new Error("Unexpected folder move receipt fields.");

  const top = Object.fromEntries(fields.map(([name]) => [name, body[name]]));
  const request = {
    ...top,
    folders: folderRows(folders),
    files: fileRows(files),
  } as FolderMoveRequest;
  if (!isWholeTree(request)) throw new Error("The folder move tree is incomplete.");
  if (Buffer.byteLength(JSON.stringify(request)) > folderMoveRequestLimit)
    throw new Error("Move a smaller folder tree; its metadata exceeds 5 MiB.");
  return request;
}

function folderRows(rows: unknown): MovedFolder[] {
  if (!Array.isArray(rows) || rows.length === 0 || rows.length > mostMovedRows)
    throw new Error("Use a bounded complete folder move list.");
  if (!rows.every((row) => isRow(row) && isIdOrNull(row.parentId)) || !areUnique(rows))
    throw new Error("Invalid or duplicate folder move receipt.");
  return inOrder(rows.map(({ id, path, parentId }) => ({ id, path, parentId })));
}

/** A move raises each revision by one, so only its result may have the highest of all. */
function fileRows(rows: unknown, allowMaximum = false): MovedFile[] {
  if (!Array.isArray(rows) || rows.length > mostMovedRows)
    throw new Error("Use a bounded complete file move list.");
  const hasRevision = (row: Record<string, unknown>) =>
    isRevision(row.revision) && (allowMaximum || row.revision < Number.MAX_SAFE_INTEGER);
  if (!rows.every((row) => isRow(row) && hasRevision(row)) || !areUnique(rows))
    throw new Error("Invalid or duplicate file move receipt.");
  return inOrder(rows.map(({ id, revision, path }) => ({ id, revision, path })));
}

/** `result` is the moved tree as it stands after the move. */
function compactFolderMoveReceipt(
  body: unknown,
  result: Pick<FolderMoveReceipt, "source" | "destination" | "folderId" | "parentId"> &
    Pick<FolderMoveRequest, "folders" | "files">,
): FolderMoveReceipt {
  const request = canonicalFolderMoveRequest(body);
  const folders = folderRows(result.folders);
  const files = fileRows(result.files, true);
  const { source, destination, folderId, parentId } = result;
  const receipt: FolderMoveReceipt = {
    version: 2,
    operationId: request.operationId,
    requestSha256: digest(request),
    expiresAt: request.issuedAt + folderMoveLifetimeMs,
    source,
    destination,
    folderId,
    parentId,
    folderCount: folders.length,
    foldersSha256: digest(folders),
    fileCount: files.length,
    filesSha256: digest(files),
  };
  const isRight =
    isFolderPath(source) &&
    isFolderPath(destination) &&
    isServerId(folderId) &&
    isIdOrNull(parentId) &&
    Buffer.byteLength(JSON.stringify(receipt)) <= largestReceipt;
  if (!isRight) throw new Error("Invalid compact folder move result.");
  return receipt;
}

/** What a server answers that has done exactly what was asked. */
function expectedFolderMoveReceipt(body: unknown): FolderMoveReceipt {
  const request = canonicalFolderMoveRequest(body);
  const { source, destination, folderId, destinationParentId } = request;
  const moved = (path: string) => destination + path.slice(source.length);
  return compactFolderMoveReceipt(request, {
    source,
    destination,
    folderId,
    parentId: destinationParentId,
    folders: request.folders.map(({ id, path, parentId }) => ({
      id,
      path: moved(path),
      parentId: id === folderId ? destinationParentId : parentId,
    })),
    files: request.files.map(({ id, revision, path }) => ({
      id,
      revision: revision + 1,
      path: moved(path),
    })),
  });
}

export function verifyFolderMoveReceipt(body: unknown, reply: unknown): FolderMoveReceipt {
  const expected = expectedFolderMoveReceipt(body);
  const isExpected =
    isRecord(reply) &&
    hasOnly(reply, [...Object.keys(expected), "replayed"]) &&
    (reply.replayed === undefined || typeof reply.replayed === "boolean") &&
    Object.entries(expected).every(([name, value]) => reply[name] === value);
  if (!isExpected)
    throw new Error(
      "The folder move acknowledgment is incomplete or does not match the saved operation.",
    );
  return expected;
}

function isIdOrNull(value: unknown): boolean {
  return value === null || isServerId(value);
}

function hasOnly(record: Record<string, unknown>, names: readonly string[]): boolean {
  return Object.keys(record).every((name) => names.includes(name));
}

function areRows(rows: unknown, names: readonly string[]): rows is Record<string, unknown>[] {
  return Array.isArray(rows) && rows.every((row) => isRecord(row) && hasOnly(row, names));
}

function isRow(row: unknown): row is Record<string, unknown> {
  return isRecord(row) && isServerId(row.id) && isFolderPath(row.path);
}

function areUnique(rows: { id: string; path: string }[]): boolean {
  const ids = new Set(rows.map(({ id }) => id));
  const paths = new Set(rows.map(({ path }) => path.toLowerCase()));
  return ids.size === rows.length && paths.size === rows.length;
}

/** By code units, as the server does it. */
function inOrder<Row extends { id: string }>(rows: Row[]): Row[] {
  return rows.sort((one, other) => (one.id < other.id ? -1 : 1));
}

function isWholeTree({ source, folderId, sourceParentId, folders, files }: FolderMoveRequest) {
  const paths = new Map(folders.map(({ id, path }) => [id, path]));
  const places = new Set(paths.values());
  const parentOf = (path: string) => path.slice(0, path.lastIndexOf("/"));
  const isBelow = (path: string) => path.startsWith(`${source}/`);
  return (
    paths.get(folderId) === source &&
    folders.every(({ id, path, parentId }) =>
      id === folderId
        ? parentId === sourceParentId
        : isBelow(path) && parentId !== null && paths.get(parentId) === parentOf(path),
    ) &&
    files.every(({ path }) => isBelow(path) && places.has(parentOf(path)))
  );
}

function digest(value: unknown): string {
  return sha256(JSON.stringify(value));
}
