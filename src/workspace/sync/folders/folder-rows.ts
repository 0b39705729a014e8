// The server's folders: their list, and the requests that change them. An answer counts only
// when it says exactly what was asked for.

import { isRecord } from "../../../core/model/is-record";
import { syncFilePage, syncReply } from "../../connection/sync-replies";
import { folderPath } from "../../folder-path";
import { isCount, isServerId, isSnapshot } from "../file-list";
import type { FolderRow } from "../server-rows";
import type { RunningCycle } from "../running-cycle";

const foldersPerPage = 200;
const mostPages = 51;
const mostFolders = 10_000;
const latestTime = 8_640_000_000_000_000; // ms since 1970

type FolderPage = {
  folders: unknown[];
  total: number;
  snapshot: string;
  next: string | null;
  moveProtocol?: unknown;
  moveServerTime?: unknown;
};

/** All folders of the account. Notes whether the server moves them as a whole. */
export async function readSyncFolders(cycle: RunningCycle): Promise<FolderRow[]> {
  const rows: FolderRow[] = [];
  const ids = new Set<string>();
  const paths = new Set<string>();
  let first: (FolderPage & { moveTime: number | null }) | undefined;
  let cursor = "";

  for (let pages = 0; pages < mostPages; pages += 1) {
    const answer = await cycle.request(
      `/folders${cursor && `?after=${encodeURIComponent(cursor)}`}`,
      {
        headers: {
          "X-Tamwick-Sync-Folder-Page-Size": String(foldersPerPage),
          ...(first && { "X-Tamwick-Sync-Snapshot": first.snapshot }),
        },
      },
    );
    const page = await syncFilePage(answer);
    if (!isFolderPage(page)) throw preserved("Invalid sync folder page");
    const moveTime = moveTimeOf(page);
    first ??= { ...page, moveTime };
    if ((moveTime === null) !== (first.moveTime === null))
      throw preserved("Folder move capabilities changed during listing");
    if (page.snapshot !== first.snapshot || page.total !== first.total)
      throw preserved("Server folders changed during listing");

    for (const value of page.folders) {
      const row = folderRow(value);
      const lower = row.path.toLowerCase();
      if (row.id <= cursor || ids.has(row.id) || paths.has(lower))
        throw preserved("Duplicate or unordered sync folders");
      cursor = row.id;
      ids.add(row.id);
      paths.add(lower);
      rows.push(row);
      if (rows.length > mostFolders) throw preserved("Sync folder limit exceeded");
    }
    if (page.next === null) {
      if (rows.length !== page.total) throw preserved("Incomplete sync folder list");
      checkParents(rows);
      cycle.serverFolderMoveServerTime = first.moveTime;
      return rows;
    }
    if (page.folders.length === 0 || page.next !== cursor || rows.length >= page.total)
      throw preserved("Invalid sync folder cursor");
  }
  throw preserved("Sync folder pagination limit exceeded");
}

function isFolderPage(value: unknown): value is FolderPage {
  if (!isRecord(value)) return false;
  const { version, folders, total, snapshot, next } = value;
  return (
    version === 1 &&
    Array.isArray(folders) &&
    folders.length <= foldersPerPage &&
    isCount(total, mostFolders) &&
    isSnapshot(snapshot) &&
    (next === null || isServerId(next))
  );
}

/** The server's clock; `null` where it can't move a folder with its files. */
function moveTimeOf({ moveProtocol = null, moveServerTime }: FolderPage): number | null {
  if (moveProtocol === null) return null;
  if (moveProtocol !== 2 || !isCount(moveServerTime, latestTime))
    throw preserved("Unsupported or invalid folder move capability");
  return moveServerTime;
}

function checkParents(rows: FolderRow[]) {
  const paths = new Map(rows.map(({ id, path }) => [id, path]));
  for (const { path, parentId } of rows) {
    const parent = path.slice(0, Math.max(0, path.lastIndexOf("/")));
    const isRight = parent === "" ? parentId === null : paths.get(parentId ?? "") === parent;
    if (!isRight) throw preserved("Invalid sync folder parent");
  }
}

function folderRow(value: unknown): FolderRow {
  const isRow =
    isRecord(value) &&
    isServerId(value.id) &&
    (value.parentId === null || isServerId(value.parentId)) &&
    typeof value.empty === "boolean";
  if (!isRow) throw preserved("Invalid sync folder receipt");
  const { id, parentId, empty } = value as FolderRow;
  return { id, path: folderPath(value.path), parentId, empty };
}

function preserved(what: string): Error {
  return new Error(`${what}; local folders are preserved.`);
}

/** Creates the folder for a workspace path. The empty one is the workspace itself. */
export async function createRemote(
  cycle: RunningCycle,
  relative: string,
  parentId: string | null,
): Promise<FolderRow> {
  const path = folderPath(cycle.serverPath(relative)); // a level deeper than here
  const reply = await asked(cycle, "POST", "/folders", { path, parentId });
  const row = folderRow(reply);
  if (row.path !== path || row.parentId !== parentId)
    throw new Error(
      "The server folder acknowledgment differs from the selected workspace. Local folders are preserved.",
    );
  cycle.assertLocalCommit();
  return row;
}

/** Deletes a folder as it is in the list. */
export async function deleteFolderThere(
  cycle: RunningCycle,
  { id, path, parentId }: FolderRow,
): Promise<void> {
  const reply = await asked(cycle, "DELETE", `/folders/${encodeURIComponent(id)}`, {
    path,
    parentId,
  });
  const isRemoved =
    isRecord(reply) &&
    reply.removed === true &&
    reply.id === id &&
    reply.path === path &&
    reply.parentId === parentId;
  if (!isRemoved) throw new Error("Invalid server folder removal acknowledgment.");
}

type EmptyFolderMove = {
  /** As they are below the server, before and after. */
  source: string;
  destination: string;
  folder: FolderRow;
  destinationParentId: string | null;
  /** The folder and all below it, as they are in the list. */
  tree: FolderRow[];
};

/** Moves a folder without files. Gives its tree at the new place. */
export async function moveEmptyFolderThere(
  cycle: RunningCycle,
  { source, destination, folder, destinationParentId, tree }: EmptyFolderMove,
): Promise<FolderRow[]> {
  const moved = (path: string) => destination + path.slice(source.length);
  const isSameMove = (reply: unknown): reply is Record<string, unknown> =>
    isRecord(reply) &&
    reply.source === source &&
    reply.destination === destination &&
    reply.folderId === folder.id &&
    Array.isArray(reply.files) &&
    reply.files.length === 0;

  if (caseOnly(source, destination)) {
    const reply = await asked(cycle, "PATCH", "/folders/case-path", {
      source,
      destination,
      files: [],
    });
    cycle.assertLocalCommit();
    if (!isSameMove(reply)) throw new Error("Invalid server empty-folder rename acknowledgment.");
    return tree.map((row) => ({ ...row, path: moved(row.path) }));
  }

  const reply = await asked(cycle, "PATCH", "/folders/move-path", {
    source,
    destination,
    files: [],
    folderId: folder.id,
    sourceParentId: folder.parentId,
    destinationParentId,
    folders: tree.map(({ id, path, parentId }) => ({ id, path, parentId })),
  }).catch((error: unknown) => {
    throw isMissingRoute(error)
      ? new Error(
          "This folder move needs the updated Tamwick server folder-sync API. All local and server folders are preserved.",
          { cause: error },
        )
      : error;
  });
  cycle.assertLocalCommit();
  if (!isSameMove(reply)) throw new Error("Invalid server empty-folder rename acknowledgment.");
  const { parentId, folders } = reply;
  if (parentId !== destinationParentId || !Array.isArray(folders) || folders.length !== tree.length)
    throw new Error("Invalid server folder move acknowledgment.");
  const rows = new Map(folders.map(folderRow).map((row) => [row.id, row]));
  if (rows.size !== folders.length) throw new Error("Duplicate server folder move receipt.");
  return tree.map((before) => {
    const row = rows.get(before.id);
    const parent = before.id === folder.id ? destinationParentId : before.parentId;
    if (row?.path !== moved(before.path) || row.parentId !== parent)
      throw new Error("Invalid server folder move receipt.");
    return row;
  });
}

/** Whether only the letter case of the last name changes. */
export function caseOnly(source: string, destination: string): boolean {
  return (
    source !== destination &&
    source.toLowerCase() === destination.toLowerCase() &&
    source.slice(0, source.lastIndexOf("/") + 1) ===
      destination.slice(0, destination.lastIndexOf("/") + 1)
  );
}

/** What a server answers that is older than the route. */
export function isMissingRoute(error: unknown): boolean {
  const { status } = error as { status?: unknown };
  return status === 404 || status === 405;
}

async function asked(
  cycle: RunningCycle,
  method: string,
  route: string,
  body: Record<string, unknown>,
): Promise<unknown> {
  return syncReply(await cycle.request(route, { method, body }));
}
