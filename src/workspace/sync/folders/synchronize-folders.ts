// Gives each side the folders that it lacks, before files are compared. Folders that one side
// has removed are only noted: they go at the end of the cycle, after their files.

import { lstatSync } from "node:fs";
import path from "node:path";
import { mayChange } from "../../../core/files/may-change";
import { safePath } from "../../../core/files/safe-path";
import { isLibraryFolder } from "../../../core/model/workspace-path";
import { isAtOrBelow } from "../../sync-rules";
import { aboutOneEntry, isAboutOneEntry } from "../one-entry";
import type { FolderReceipt } from "../sync-state";
import type { LocalEntry } from "../workspace-sync";
import { directoryStamp, type DirectoryStamp } from "./directory-generation";
import {
  moveAlong,
  parentOf,
  parentPaths,
  placesById,
  proofKey,
  rebased,
  selectedRoot,
  selectedRows,
  type FolderContext,
} from "./folder-context";
import { createRemote, moveEmptyFolderThere, readSyncFolders } from "./folder-rows";
import {
  areStillThere,
  byDepth,
  folderRole,
  isSelectedTree,
  localFolderList,
} from "./local-folders";
import { hasAnyWithin, makeFolderHere, parentThere } from "./move-folders";
import { noteRoot, replaceReceipts } from "./prepare-folders";

export async function synchronizeWorkspaceFolders(cycle: FolderContext): Promise<void> {
  const { client } = cycle;
  const { memory } = client;
  const rows = await readSyncFolders(client);
  client.assertLocalCommit();
  cycle.root = selectedRoot(client, rows) ?? (await createRemote(client, "", null));
  cycle.there = selectedRows(client, rows);
  client.activeWorkspaceRoot = { id: cycle.root.id, path: cycle.root.path };
  if (!areStillThere(client, cycle.here)) cycle.here = await localFolderList(client);
  assertUnmoved(cycle);

  await makeFoldersThere(cycle);
  await makeFoldersHere(cycle);

  client.assertLocalCommit();
  noteRoot(client, cycle.root);
  replaceReceipts(memory, currentReceipts(cycle));
}

/** What has moved since the cycle began would pass for removed. The next cycle carries it over. */
function assertUnmoved({ client, there }: FolderContext) {
  const places = placesById(there);
  for (const [relative, { id }] of client.memory.folders)
    if ((places.get(id) ?? relative) !== relative)
      throw new Error("Server folders changed during listing; local folders are preserved.");
}

/** Those on both sides, and those that are still to be moved or removed. */
function currentReceipts(cycle: FolderContext): Map<string, FolderReceipt> {
  const { client, here, there, removedHere, removedThere } = cycle;
  const receipts = new Map<string, FolderReceipt>();
  for (const [relative, { identity, birthNs }] of here) {
    const { id, parentId } = there.get(relative) ?? {};
    if (id && parentId && folderRole(client, relative) === "sync")
      receipts.set(relative, { id, parentId, identity, birthNs });
  }
  for (const [relative, receipt] of client.memory.folders)
    if (removedHere.has(relative) || removedThere.has(relative) || client.waiting.has(relative))
      receipts.set(relative, receipt);
  return receipts;
}

async function makeFoldersThere(cycle: FolderContext): Promise<void> {
  const { client, here, there, dissolved, removedThere } = cycle;
  const { folders } = client.memory;
  const known = new Map(
    [...dissolved, ...folders].map(([relative, receipt]) => [proofKey(receipt), relative]),
  );
  const hasNews = foldersWithNews(cycle);
  for (const relative of [...here.keys()].sort(byDepth)) {
    if (there.has(relative)) continue;
    const stamp = here.get(relative)!;
    const place = known.get(proofKey(stamp));
    const receipt = place === undefined ? undefined : (folders.get(place) ?? dissolved.get(place));
    if (receipt && there.get(place!)?.id !== receipt.id) {
      // The server has removed it. Whatever is new in it keeps it, and library folders stay.
      const mayGo = isSelectedTree(client, relative) && !isLibraryFolder(relative);
      if (mayGo && !hasNews(relative)) {
        removedThere.set(relative, stamp);
        continue;
      }
    } else if (receipt && !dissolved.has(place!)) {
      if (await moveEmptyThere(cycle, place!, relative)) continue;
      // Made anew at its new place, it goes from the old one.
      dissolved.set(place!, receipt);
      folders.delete(place!);
    }
    const parentId = await parentThere(cycle, relative);
    there.set(relative, await createRemote(client, relative, parentId));
  }
}

/** Tells folders that hold more than both sides had, at any depth. What has moved away goes after it. */
function foldersWithNews({ client, sides, here }: FolderContext): (folder: string) => boolean {
  const { files, folders } = client.memory;
  let filled: Set<string> | undefined;
  const find = () => {
    const known = new Set([...folders.values()].map(proofKey));
    const ids = new Set([...sides.remote.values()].map(({ id }) => id));
    const isNew = ([file, { hash }]: [string, LocalEntry]) => {
      const base = files.get(file);
      return base?.hash !== hash && !(base && ids.has(base.id));
    };
    const news = [
      ...[...sides.local].filter(isNew),
      ...[...here].filter(([, stamp]) => !known.has(proofKey(stamp))),
    ];
    return new Set(news.flatMap(([relative]) => parentPaths(relative)));
  };
  return (folder) => (filled ??= find()).has(folder);
}

/** False for a folder that can't move as it is. */
async function moveEmptyThere(
  cycle: FolderContext,
  source: string,
  destination: string,
): Promise<boolean> {
  const { client, here, there, sides } = cycle;
  const isMoved = (path: string) => isAtOrBelow(path, source);
  const tree = [...there].filter(([path]) => isMoved(path));
  const isWhole = tree.every(([path]) => here.has(rebased(path, source, destination)));
  const isSelected = isSelectedTree(client, source) && isSelectedTree(client, destination);
  if (!isWhole || !isSelected || hasAnyWithin(sides.remote, source)) return false;
  const destinationParentId = await parentThere(cycle, destination);
  const rows = await moveEmptyFolderThere(client, {
    source: client.serverPath(source),
    destination: client.serverPath(destination),
    folder: there.get(source)!,
    destinationParentId,
    tree: tree.map(([, row]) => row),
  });
  for (const [path] of tree) there.delete(path);
  const start = client.serverPath("").length + 1;
  for (const row of rows) there.set(row.path.slice(start), row);
  moveAlong(source, destination, client.memory.folders);
  return true;
}

async function makeFoldersHere({
  client,
  here,
  there,
  dissolved,
  removedHere,
}: FolderContext): Promise<void> {
  const { folders } = client.memory;
  const onlyThere = [...there].filter(([relative]) => !here.has(relative));
  for (const [relative, row] of onlyThere.sort(([one], [other]) => byDepth(one, other))) {
    // Where the server has moved a dissolved folder, its files come here.
    const known = folders.get(relative) ?? dissolved.get(relative);
    if (known?.id === row.id) removedHere.set(relative, row);
    else if (parentOf(relative) && !here.has(parentOf(relative))) continue;
    else if (!mayChange(path.join(client.root, parentOf(relative))))
      client.waiting.addClosed(parentOf(relative) || relative, [relative]);
    else
      try {
        here.set(relative, await madeHere(client, relative));
      } catch (error) {
        if (!isAboutOneEntry(error)) throw error;
        client.waiting.addInDoubt(relative, (error as Error).message);
      }
  }
}

async function madeHere(
  client: FolderContext["client"],
  relative: string,
): Promise<DirectoryStamp> {
  await makeFolderHere(client, relative);
  const place = safePath(client.root, relative);
  const status = lstatSync(place, { bigint: true, throwIfNoEntry: false });
  if (!status?.isDirectory()) throw aboutOneEntry("The incoming folder was not published.");
  return directoryStamp(status);
}
