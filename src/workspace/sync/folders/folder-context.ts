// What the folder steps of one cycle share.

import { entryAt } from "../../../core/files/entry-at";
import { safePath } from "../../../core/files/safe-path";
import { isAtOrBelow } from "../../sync-rules";
import type { FolderRow } from "../server-rows";
import type { DirectoryProof } from "../sync-state";
import type { RunningCycle } from "../running-cycle";
import type { BothSides } from "../workspace-sync";
import { folderRole, localFolderList, type LocalFolders } from "./local-folders";

export type FolderContext = {
  cycle: RunningCycle;
  sides: BothSides;
  /** The folders here, and those of the server, by workspace path. */
  here: LocalFolders;
  there: Map<string, FolderRow>;
  /** The workspace's folder on the server, once it has one. */
  root: FolderRow | undefined;
  /** Folders that one side has removed, by path. The other follows when their files are gone. */
  removedHere: Map<string, FolderRow>;
  removedThere: Map<string, DirectoryProof>;
};

/** The server's folders below the workspace's own, by workspace path. */
export function workspaceRows(cycle: RunningCycle, rows: FolderRow[]): Map<string, FolderRow> {
  const below = `${cycle.serverPath("")}/`;
  return new Map(
    rows
      .filter(({ path }) => path.startsWith(below))
      .map((row) => [row.path.slice(below.length), row] as const),
  );
}

/** Those of them that have a role here. */
export function selectedRows(cycle: RunningCycle, rows: FolderRow[]): Map<string, FolderRow> {
  return new Map(
    [...workspaceRows(cycle, rows)].filter(([relative]) => folderRole(cycle, relative)),
  );
}

export function selectedRoot(cycle: RunningCycle, rows: FolderRow[]): FolderRow | undefined {
  const { folderHead } = cycle.memory;
  const name = cycle.serverPath("");
  const root = rows.find(({ path }) => path === name);
  if (folderHead && !folderHead.identityOnly && folderHead.rootId !== root?.id)
    throw new Error(
      `The selected server workspace identity or location changed. Sync is paused and local folders are preserved. Confirm the server workspace before syncing. Put the folder “${name}” back there, or pair this computer again, and both sides are compared anew.`,
    );
  const other = rows.find(({ path }) => path.toLowerCase() === name.toLowerCase());
  if (!root && other)
    throw new Error(
      `The selected server workspace spelling differs. Match the saved server folder name before syncing. Your server calls it “${other.path}”.`,
    );
  return root;
}

/** Where folders are now, by what proves them. Inode numbers are used again, birth times aren't. */
export function placesByProof(folders: LocalFolders): Map<string, string> {
  return new Map([...folders].map(([relative, stamp]) => [proofKey(stamp), relative]));
}

/** Whether one of the folders around a path stands elsewhere by now. One that is gone doesn't. */
export async function hasMovedAway(cycle: RunningCycle, relative: string): Promise<boolean> {
  const { folders } = cycle.memory;
  const missing = parentPaths(relative).find(
    (folder) => folders.has(folder) && !entryAt(safePath(cycle.root, folder)),
  );
  if (missing === undefined) return false;
  const places = placesByProof(await localFolderList(cycle));
  return places.has(proofKey(folders.get(missing)!));
}

export function proofKey({ identity, birthNs }: DirectoryProof): string {
  return `${identity} ${birthNs}`;
}

export function placesById(there: ReadonlyMap<string, FolderRow>): Map<string, string> {
  return new Map([...there].map(([relative, { id }]) => [id, relative]));
}

export function parentOf(relative: string): string {
  return relative.slice(0, Math.max(0, relative.lastIndexOf("/")));
}

/** "A", "A/B" for "A/B/C". */
export function parentPaths(relative: string): string[] {
  const names = relative.split("/");
  return names.slice(1).map((_, index) => names.slice(0, index + 1).join("/"));
}

/** Whether a path lies in a folder, at any depth. */
export function isWithin(relative: string, folder: string): boolean {
  return relative.startsWith(`${folder}/`);
}

/** A folder has moved: what these tables know of it, and of all that is in it, goes along. */
export function moveAlong(
  source: string,
  destination: string,
  ...tables: Map<string, unknown>[]
): void {
  for (const table of tables)
    for (const [path, entry] of [...table])
      if (isAtOrBelow(path, source)) {
        table.delete(path);
        table.set(rebased(path, source, destination), entry);
      }
}

export function rebased(relative: string, source: string, destination: string): string {
  return destination + relative.slice(source.length);
}
