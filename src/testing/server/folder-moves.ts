// Moves of folders with everything in them. The client describes the whole tree, and the
// server proves with three digests that it moved just that. The application has these
// rules, too: they are written here a second time so that each side tests the other.

import { createHash } from "node:crypto";
import { isBelow, isServerPath, parentOf } from "./paths";
import {
  Breach,
  isCount,
  isId,
  isRecord,
  isText,
  only,
  orNull,
  record,
  type Check,
} from "./requests";

/**
 * `parentId` is null for a folder that has no folder around it.
 */
export type FolderRow = { id: string; path: string; parentId: string | null };
export type FileRow = { id: string; revision: number; path: string };

/**
 * The rows show the tree before the move, and `folders` includes the moved folder itself.
 */
type FolderMove = {
  version: 2;
  operationId: string;
  issuedAt: number;
  source: string;
  destination: string;
  folderId: string;
  sourceParentId: string | null;
  destinationParentId: string | null;
  folders: FolderRow[];
  files: FileRow[];
};

/**
 * Counted from the `issuedAt` that the client states, not from the arrival of the request.
 */
const lifetime = 30 * 24 * 60 * 60 * 1000; // ms
const latestTime = 8_640_000_000_000_000;
const largestRequest = 5 * 1024 * 1024;
/**
 * For each list by itself, so folders and files may reach 20,000 rows together.
 */
const mostRows = 10_000;

/**
 * Capital letters are refused, so one id can't come in two spellings and pass for two operations.
 */
const isOperationId = (value: unknown): value is string =>
  isText(value) &&
  /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/.test(value);
/**
 * Leaves room for the lifetime: the expiry, `issuedAt` plus `lifetime`, can't go beyond
 * `latestTime`.
 */
const isIssueTime = (value: unknown): value is number =>
  isCount(value) && value <= latestTime - lifetime;
/**
 * Below the largest safe integer, so that the next revision is still exact.
 */
const isRevision = (value: unknown): value is number =>
  isCount(value) && value < Number.MAX_SAFE_INTEGER;
/**
 * Looks at the length and at each row being a record; the fields of the rows are checked later, in
 * `rows`.
 */
const isList = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.length <= mostRows && value.every(isRecord);

/** The request with its rows in order, once all of it is right. */
export function readFolderMove(body: unknown): FolderMove {
  const move = record(body, {
    version: only(2),
    operationId: isOperationId,
    issuedAt: isIssueTime,
    source: isServerPath,
    destination: isServerPath,
    folderId: isId,
    sourceParentId: orNull(isId),
    destinationParentId: orNull(isId),
    folders: isList,
    files: isList,
  });
  const folders = rows(move.folders, { id: isId, path: isServerPath, parentId: orNull(isId) });
  const files = rows(move.files, { id: isId, revision: isRevision, path: isServerPath });
  const whole = { ...move, folders, files };
  if (!isWholeTree(whole)) throw new Breach("The tree of the folder move isn't whole.");
  // Measured on the canonical text in UTF-8 bytes, so blanks between the fields of the sent JSON
  // don't count, and a letter such as "ä" counts more than once.
  if (Buffer.byteLength(canonicalMove(whole)) > largestRequest)
    throw new Breach("The folder move is over 5 MiB.");
  return whole;
}

/**
 * Checks each row, refuses doubles and sorts by id. An empty list passes, as for a folder without
 * files.
 */
function rows<Fields extends Record<string, Check>>(list: unknown[], fields: Fields) {
  const checked = list.map((row) => record(row, fields)) as { id: string; path: string }[];
  const ids = new Set(checked.map(({ id }) => id));
  // Paths that differ only in letter case count as one: "A/x" and "a/X" can't both be listed.
  const paths = new Set(checked.map(({ path }) => path.toLowerCase()));
  if (ids.size < list.length || paths.size < list.length)
    throw new Breach("The folder move names an id or a path twice.");
  return inOrder(checked) as ReturnType<typeof record<Fields>>[];
}

/**
 * The moved folder must be listed at `source` with the stated parent. Each other folder must lie
 * below it, and its `parentId` must name the row at its parent path. For a source "A", a row
 * "A/B/C" needs a row "A/B".
 */
function isWholeTree({ source, folderId, sourceParentId, folders, files }: FolderMove): boolean {
  const pathOf = new Map(folders.map(({ id, path }) => [id, path]));
  // Files carry no parent id, so their folder is looked up by path: "A/B/x.txt" needs a folder row
  // "A/B".
  const paths = new Set(pathOf.values());
  return (
    pathOf.get(folderId) === source &&
    folders.every(({ id, path, parentId }) =>
      id === folderId
        ? parentId === sourceParentId
        : isBelow(path, source) && pathOf.get(parentId ?? "") === parentOf(path),
    ) &&
    files.every(({ path }) => isBelow(path, source) && paths.has(parentOf(path)))
  );
}

export type FolderMoveReceipt = {
  version: 2;
  operationId: string;
  /**
   * Covers the request, with the old paths and revisions. A repeated request is recognised by it.
   */
  requestSha256: string;
  expiresAt: number;
  source: string;
  destination: string;
  folderId: string;
  parentId: string | null;
  /**
   * Counts the moved folder, too: one with a single folder inside gives 2.
   */
  folderCount: number;
  foldersSha256: string;
  fileCount: number;
  filesSha256: string;
};

/** The proof, made from the tree as it stands after the move. */
export function folderMoveReceipt(
  move: FolderMove,
  parentId: string | null,
  folders: FolderRow[],
  files: FileRow[],
): FolderMoveReceipt {
  return {
    version: 2,
    operationId: move.operationId,
    requestSha256: moveDigest(move),
    expiresAt: moveExpiry(move),
    source: move.source,
    destination: move.destination,
    folderId: move.folderId,
    parentId,
    folderCount: folders.length,
    foldersSha256: digest(JSON.stringify(canonicalFolders(folders))),
    fileCount: files.length,
    filesSha256: digest(JSON.stringify(canonicalFiles(files))),
  };
}

/** Until then the same move can be asked for again. */
export function moveExpiry({ issuedAt }: FolderMove): number {
  // A move issued at 1,000 expires at 2,592,001,000.
  return issuedAt + lifetime;
}

/**
 * The rows are sorted first, so sending them in another order gives the same digest.
 */
export function moveDigest(move: FolderMove): string {
  return digest(canonicalMove(move));
}

/** Whether two lists hold the same rows, in whatever order. */
export function sameRows(some: FolderRow[] | FileRow[], others: FolderRow[] | FileRow[]): boolean {
  // Files are compared by revision and folders by parent, besides id and path. Letter case counts.
  // Two empty lists are the same.
  const text = (list: (FolderRow | FileRow)[]) =>
    JSON.stringify(
      inOrder(list).map((row) => [
        row.id,
        row.path,
        "revision" in row ? row.revision : row.parentId,
      ]),
    );
  return text(some) === text(others);
}

/**
 * JSON.stringify keeps the order in which fields are written here, so swapping two lines would
 * change the digest.
 */
function canonicalMove(move: FolderMove): string {
  return JSON.stringify({
    version: move.version,
    operationId: move.operationId,
    issuedAt: move.issuedAt,
    source: move.source,
    destination: move.destination,
    folderId: move.folderId,
    sourceParentId: move.sourceParentId,
    destinationParentId: move.destinationParentId,
    folders: canonicalFolders(move.folders),
    files: canonicalFiles(move.files),
  });
}

/**
 * Picks the fields by name: others that a row may carry, such as `empty`, stay out of the digest.
 */
const canonicalFolders = (folders: FolderRow[]) =>
  inOrder(folders).map(({ id, path, parentId }) => ({ id, path, parentId }));

const canonicalFiles = (files: FileRow[]) =>
  inOrder(files).map(({ id, revision, path }) => ({ id, revision, path }));

/**
 * Sorts a copy, because `sort` changes its array in place. The comparison has no result for equal
 * ids, so it counts on each id occurring once. `<` doesn't depend on the computer's language.
 */
function inOrder<Row extends { id: string }>(list: Row[]): Row[] {
  return [...list].sort((a, b) => (a.id < b.id ? -1 : 1));
}

function digest(text: string): string {
  return createHash("sha256").update(text).digest("hex");
}
