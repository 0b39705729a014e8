// The list of all files of the account on the server. It comes in pages of one snapshot,
// and is used only when it is complete and in order: what is missing in it counts as
// deleted there.

import { isRecord } from "../../core/model/is-record";
import { syncFilePage } from "../connection/sync-replies";
import type { ServerFileRow } from "./server-rows";
import type { SyncRequest } from "./sync-requests";

const filesPerPage = 1_000;
const mostPages = 101;
const mostFiles = 100_000;
const longestPath = 900; // in UTF-16 units

type FileListPage = { files: unknown[]; snapshot: string; total: number; next: string | null };

/** `knowsFolders` tells whether the server keeps folders in step, too. */
export async function readFileList(
  request: (route: string, options: SyncRequest) => Promise<Response>,
): Promise<{ rows: ServerFileRow[]; knowsFolders: boolean }> {
  const rows: ServerFileRow[] = [];
  let first: { page?: FileListPage; knowsFolders: boolean } | undefined;
  let cursor = "";

  const take = (row: unknown, isThere: (id: string) => boolean) => {
    if (!isFileRow(row) || isThere(row.id)) throw retained("Invalid sync file metadata");
    rows.push(row);
    if (rows.length > mostFiles) throw retained("Sync file limit exceeded");
  };

  for (let pages = 0; pages < mostPages; pages += 1) {
    const answer = await request(`/files${cursor && `?after=${encodeURIComponent(cursor)}`}`, {
      headers: {
        "X-Tamwick-Sync-Page-Size": String(filesPerPage),
        ...(first?.page && { "X-Tamwick-Sync-Snapshot": first.page.snapshot }),
      },
    });
    const knowsFolders = answer.headers.get("X-Tamwick-Sync-Folders") === "1";
    if (first && first.knowsFolders !== knowsFolders) {
      await answer.body?.cancel();
      throw retained("Sync folder support changed during listing");
    }
    const page = await syncFilePage(answer);
    if (Array.isArray(page)) {
      // An older server sends everything at once.
      if (first) throw retained("Sync file protocol changed");
      const ids = new Set<string>();
      const isThere = (id: string) => ids.size === ids.add(id).size;
      for (const row of page) take(row, isThere);
      return { rows, knowsFolders };
    }
    if (!isFilePage(page)) throw retained("Invalid sync file page");
    first ??= { page, knowsFolders };
    if (page.snapshot !== first.page!.snapshot || page.total !== first.page!.total)
      throw retained("Server files changed during listing");

    // Ids come in order: only one that breaks it can be there already.
    const isThere = (id: string) => id <= cursor && rows.some((row) => row.id === id);
    for (const row of page.files) {
      take(row, isThere);
      const { id } = row as ServerFileRow;
      if (id <= cursor) throw retained("Invalid sync file ordering");
      cursor = id;
    }
    if (page.next === null) {
      if (rows.length !== page.total) throw retained("Incomplete sync file list");
      return { rows, knowsFolders };
    }
    if (page.files.length === 0 || page.next !== cursor || rows.length >= page.total)
      throw retained("Invalid sync file cursor");
  }
  throw retained("Sync file pagination limit exceeded");
}

export function isServerId(value: unknown): value is string {
  return typeof value === "string" && /^[\w-]{1,128}$/.test(value);
}

export function isRevision(value: unknown): value is number {
  return isCount(value, Number.MAX_SAFE_INTEGER);
}

export function isSnapshot(value: unknown): value is string {
  return typeof value === "string" && /^[\w-]{1,128}:\d{1,16}$/.test(value);
}

export function isCount(value: unknown, most: number): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0 && (value as number) <= most;
}

function isFileRow(value: unknown): value is ServerFileRow {
  if (!isRecord(value)) return false;
  const { id, revision, path, size } = value;
  return (
    isServerId(id) &&
    isRevision(revision) &&
    typeof path === "string" &&
    path.length > 0 &&
    path.length <= longestPath &&
    (size === undefined || isRevision(size))
  );
}

function isFilePage(value: unknown): value is FileListPage {
  if (!isRecord(value)) return false;
  const { files, snapshot, total, next } = value;
  return (
    Array.isArray(files) &&
    files.length <= filesPerPage &&
    isSnapshot(snapshot) &&
    isCount(total, mostFiles) &&
    (next === null || isServerId(next))
  );
}

function retained(what: string): Error {
  return new Error(`${what}; local files are retained`);
}
