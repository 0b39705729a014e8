// Routes for folders: the list, new folders, moves, changes of letter case and removals.

import {
  folderMoveReceipt,
  moveDigest,
  moveExpiry,
  readFolderMove,
  sameRows,
  type FileRow,
  type FolderMoveReceipt,
  type FolderRow,
} from "./folder-moves";
import { Listing } from "./listing";
import { isBelow, isServerPath, parentOf, isChangeOfCase } from "./paths";
import {
  expectHeader,
  isCount,
  isId,
  isRecord,
  jsonBody,
  listOf,
  missingRoute,
  orNull,
  record,
  Refusal,
  type Check,
  type ServerRequest,
} from "./requests";
import type { Routes, ServerCore } from "./server-core";
import type { StoredFiles, StoredFolder } from "./stored-files";

/**
 * Both sets of routes read the same listing. The receipts of moves live in this call and are kept
 * as long as the routes are.
 */
export function folderRoutes(
  core: ServerCore,
  stored: StoredFiles,
): { now: Routes; older: Routes } {
  // The function itself is handed over, not its result, so the rows can be made when a list is
  // asked for.
  const listing = new Listing("folders", rowsWithContents);
  /** Moves that were made, by the id that the client gave them. */
  const made = new Map<string, FolderMoveReceipt>();

  const now: Routes = {
    "GET /api/native/folders": (request) => ({
      json: { ...page(request), moveProtocol: 2, moveServerTime: core.now() },
    }),

    "POST /api/native/folders": (request) => {
      const { path, parentId } = jsonBody(request, { path: isServerPath, parentId: orNull(isId) });
      // Checked before anything is made: the parent is the one the client names, and the name is
      // free.
      expectPlace(path, parentId);
      return { json: { ...rowOf(stored.makeFolder(path)!), empty: true } };
    },

    "PATCH /api/native/folders/move-path-v2": (request) => {
      const move = readFolderMove(jsonOf(request));
      const earlier = made.get(move.operationId);
      // This comes before the checks of time and tree, because a finished move has emptied its
      // source and would fail them. The client gets the first receipt again and nothing moves.
      if (earlier?.requestSha256 === moveDigest(move))
        return { json: { ...earlier, replayed: true } };
      // The same id with another digest, for example with another destination, is a different move
      // and must not pass for the first.
      if (earlier) throw new Refusal(409, "This folder move was already made in another way.");
      // A move counts as expired from the very millisecond of its expiry.
      if (moveExpiry(move) <= core.now()) throw new Refusal(409, "This folder move has expired.");
      const { source, destination, destinationParentId } = move;
      const tree = treeAt(source);
      // Ids, paths, parents and revisions must agree, so a file that was saved since the client
      // looked is enough to refuse the move.
      if (!sameRows(tree.folders, move.folders) || !sameRows(tree.files, move.files))
        throw new Refusal(409, "This folder has changed on the server.");
      moveFolder(source, destination, destinationParentId);
      // Read again, because the receipt has to show the new paths and revisions.
      const { folders, files } = treeAt(destination);
      const receipt = folderMoveReceipt(move, parentIdOf(destination), folders, files);
      // Stored only once the move is done. A refused move leaves no receipt, and its id can be
      // used again.
      made.set(move.operationId, receipt);
      return { json: receipt };
    },

    "PATCH /api/native/folders/move-path": (request) => {
      const body = jsonBody(request, {
        source: isServerPath,
        destination: isServerPath,
        files: isEmptyList,
        folderId: isId,
        sourceParentId: orNull(isId),
        destinationParentId: orNull(isId),
        folders: listOf(isFolderRow, 10_000),
      });
      const { source, destination, folderId, destinationParentId } = body;
      const { folders, files } = treeAt(source);
      const top = stored.at(source) as StoredFolder | undefined;
      // The client's list has to be empty, but files may have arrived since, so the tree itself is
      // asked as well.
      if (files.length) throw new Refusal(409, "This folder holds files.");
      // With nothing at the source, `top` is undefined and differs from any id, so the second half
      // is reached only when there is a folder.
      if (top?.id !== folderId || top.parentId !== body.sourceParentId)
        throw new Refusal(409, "This folder has changed on the server.");
      if (!sameRows(folders, body.folders))
        throw new Refusal(409, "This folder has changed on the server.");
      moveFolder(source, destination, destinationParentId);
      // Whether a folder is empty is asked at its new path, hence after the move.
      const moved = treeAt(destination).folders.map((row) => ({ ...row, empty: isEmpty(row) }));
      const parentId = parentIdOf(destination);
      return { json: { source, destination, folderId, files: [], parentId, folders: moved } };
    },

    "PATCH /api/native/folders/case-path": (request) => {
      const { source, destination, files } = jsonBody(request, {
        source: isServerPath,
        destination: isServerPath,
        files: listOf(isFileRow, 10_000),
      });
      const folder = stored.at(source);
      // The client sends no folder rows here, so just the files are compared.
      if (folder?.kind !== "folder" || !sameRows(treeAt(source).files, files))
        throw new Refusal(409, "This folder has changed on the server.");
      if (!isChangeOfCase(source, destination))
        throw new Refusal(422, "Only the letter case of the name can change here.");
      // Goes straight to the store without `expectPlace`: the folder itself holds the name, and
      // its parent stays the same.
      stored.move(source, destination);
      const moved = treeAt(destination).files;
      // `folderId` is added only for a folder without files, where no file row could show what was
      // moved.
      return {
        json: { source, destination, files: moved, ...(!files.length && { folderId: folder.id }) },
      };
    },

    "DELETE /api/native/folders/:id": (request) => {
      const { path, parentId } = jsonBody(request, { path: isServerPath, parentId: orNull(isId) });
      const { id } = request.names;
      const folder = stored.folder(id);
      if (!folder) throw new Refusal(404, "This folder is no longer on the server.");
      // Compared letter for letter, so a path from before a change of case is refused.
      if (folder.path !== path || folder.parentId !== parentId)
        throw new Refusal(409, "This folder has changed on the server.");
      // Whatever the folder holds is removed with it.
      stored.remove(path);
      return { json: { removed: true, id, path, parentId } };
    },
  };

  // The list is paged as in `now`, but says nothing of the move protocol or the server's time.
  // Moves answer 405 here.
  const older: Routes = {
    "GET /api/native/folders": (request) => ({ json: page(request) }),
    "POST /api/native/folders": missingRoute,
    "PATCH /api/native/folders/move-path-v2": missingMethod,
    "PATCH /api/native/folders/move-path": missingMethod,
    "PATCH /api/native/folders/case-path": missingMethod,
    "DELETE /api/native/folders/:id": missingRoute,
  };

  return { now, older };

  function page(request: ServerRequest) {
    // The client must state 200, while `foldersPerPage` of the store sets the real size.
    expectHeader(request, "x-tamwick-sync-folder-page-size", "200");
    const { rows, ...more } = listing.page(request, stored.version, stored.foldersPerPage);
    return { version: 1, folders: rows, ...more };
  }

  function rowsWithContents() {
    // Gathers the parent path of each entry once, instead of walking a tree for each folder.
    // "A/B/x.txt" marks "A/B" as filled, and the folder "A/B" marks "A".
    const filled = new Set(
      [...stored.files(), ...stored.folders()].map(({ path }) => parentOf(path)),
    );
    return stored
      .folders()
      .map((folder) => ({ ...rowOf(folder), empty: !filled.has(folder.path) }));
  }

  // The tree includes the folder itself, so one entry means that nothing is inside. A folder that
  // holds just an empty folder isn't empty.
  function isEmpty({ path }: FolderRow): boolean {
    return stored.tree(path).length === 1;
  }

  // Gives the tree in the shape that clients send, so that `sameRows` can compare the two.
  function treeAt(path: string): { folders: FolderRow[]; files: FileRow[] } {
    const tree = stored.tree(path);
    return {
      folders: tree.filter((entry) => entry.kind === "folder").map(rowOf),
      files: tree
        .filter((entry) => entry.kind === "file")
        .map((file) => ({ id: file.id, revision: file.revision, path: file.path })),
    };
  }

  // Null where nothing is stored at the parent path, as for a topmost folder.
  function parentIdOf(path: string): string | null {
    return stored.at(parentOf(path))?.id ?? null;
  }

  // Guards new folders and moves alike. The parent is compared first, so a client with an outdated
  // tree hears of that before it hears of a taken name.
  function expectPlace(path: string, parentId: string | null): void {
    if (parentIdOf(path) !== parentId)
      throw new Refusal(409, "The folder around it has changed on the server.");
    if (!stored.isFree(path)) throw new Refusal(409, "This name is already taken.");
  }

  function moveFolder(source: string, destination: string, parentId: string | null): void {
    // In small letters, because names that differ only in case mean the same place: "Old" can't
    // move to "old/Deep".
    if (isBelow(destination.toLowerCase(), source.toLowerCase()))
      throw new Refusal(422, "A folder can't move into itself.");
    // For a mere change of case the name is held by the folder itself, so neither the name nor
    // `parentId` is checked.
    if (!isChangeOfCase(source, destination)) expectPlace(destination, parentId);
    stored.move(source, destination);
  }
}

/**
 * As it only throws, it can stand in for a route of any answer.
 */
function missingMethod(): never {
  throw new Refusal(405, "Method not allowed");
}

/**
 * Picks three fields, so that whatever else the store keeps on a folder stays out of answers and
 * comparisons.
 */
function rowOf({ id, path, parentId }: StoredFolder): FolderRow {
  return { id, path, parentId };
}

/**
 * Parses without looking at the fields; `readFolderMove` does that with the result.
 */
function jsonOf(request: ServerRequest): unknown {
  expectHeader(request, "content-type", "application/json");
  return JSON.parse(request.body.toString());
}

const isEmptyList = (value: unknown): value is [] => Array.isArray(value) && !value.length;

const isFolderRow: Check<FolderRow> = (value): value is FolderRow =>
  isRecord(value) && !!record(value, { id: isId, path: isServerPath, parentId: orNull(isId) });

const isFileRow: Check<FileRow> = (value): value is FileRow =>
  isRecord(value) && !!record(value, { id: isId, revision: isCount, path: isServerPath });
