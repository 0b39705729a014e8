// The folder steps around the comparison of files. Before it, each side gets the folders that
// it lacks. After it, when their files are gone, folders go that the other side has removed,
// and only if nothing at all is left in them.

import { lstatSync } from "node:fs";
import { entryAt } from "../../../core/files/entry-at";
import { safePath } from "../../../core/files/safe-path";
import { folderNames } from "../../folder-names";
import type { FolderRow } from "../server-rows";
import type { FolderReceipt } from "../sync-state";
import { directoryStamp, type DirectoryStamp } from "./directory-generation";
import {
  isWithin,
  parentOf,
  placesById,
  proofKey,
  rebased,
  selectedRoot,
  selectedRows,
  type FolderCycle,
} from "./folder-cycle";
import {
  createFolderThere,
  deleteFolderThere,
  moveEmptyFolderThere,
  readSyncFolders,
} from "./folder-rows";
import {
  areStillThere,
  byDepth,
  folderRole,
  isSelectedTree,
  localFolderList,
} from "./local-folders";
import { hasAnyWithin, makeFolderHere, parentThere } from "./move-folders";
import { replaceReceipts } from "./prepare-folders";

export async function synchronizeWorkspaceFolders(cycle: FolderCycle): Promise<void> {
  const { client } = cycle;
  const { memory, config, selections } = client;
  const rows = await readSyncFolders(client);
  client.assertLocalCommit();
  cycle.root = selectedRoot(client, rows) ?? (await createFolderThere(client, "", null));
  cycle.there = selectedRows(client, rows);
  client.activeWorkspaceRoot = { id: cycle.root.id, path: cycle.root.path };
  if (!areStillThere(client, cycle.here)) cycle.here = await localFolderList(client);
  assertUnmoved(cycle);

  const receipts = new Map<string, FolderReceipt>();
  const learn = (relative: string, { id, parentId }: FolderRow, stamp: DirectoryStamp) => {
    const { identity, birthNs } = stamp;
    if (folderRole(client, relative) === "sync" && parentId)
      receipts.set(relative, { id, parentId, identity, birthNs });
  };
  for (const relative of [...cycle.here.keys()].sort(byDepth)) {
    const row = cycle.there.get(relative) ?? (await folderThere(cycle, relative));
    if (row) learn(relative, row, cycle.here.get(relative)!);
  }

  const dissolvedIds = new Set([...cycle.dissolved.values()].map(({ id }) => id));
  const known = new Map([...memory.folders].map(([relative, receipt]) => [receipt.id, relative]));
  for (const [relative, row] of [...cycle.there].sort(([one], [other]) => byDepth(one, other))) {
    if (cycle.here.has(relative)) continue;
    const isKnown = known.get(row.id) === relative;
    if (isKnown || dissolvedIds.has(row.id)) {
      cycle.removedHere.set(relative, row);
      if (isKnown) receipts.set(relative, memory.folders.get(relative)!);
    } else if (!parentOf(relative) || cycle.here.has(parentOf(relative))) {
      await makeFolderHere(client, relative);
      const status = lstatSync(safePath(client.root, relative), {
        bigint: true,
        throwIfNoEntry: false,
      });
      if (!status?.isDirectory()) throw new Error("The incoming folder was not published.");
      const stamp = directoryStamp(status);
      cycle.here.set(relative, stamp);
      learn(relative, row, stamp);
    }
  }
  for (const relative of cycle.removedThere.keys()) {
    const receipt = memory.folders.get(relative);
    if (receipt) receipts.set(relative, receipt);
  }

  client.assertLocalCommit();
  memory.folderHead = {
    version: 2,
    identityOnly: false,
    namespace: config.remoteFolder,
    rootId: cycle.root.id,
    selectionKey: JSON.stringify(selections),
    generation: { root: client.activeWorkspaceGeneration! },
  };
  replaceReceipts(memory, receipts);
}

/** What has moved since the cycle began would pass for removed. The next cycle carries it over. */
function assertUnmoved({ client, there }: FolderCycle) {
  const places = placesById(there);
  for (const [relative, { id }] of client.memory.folders)
    if ((places.get(id) ?? relative) !== relative)
      throw new Error("Server folders changed during listing; local folders are preserved.");
}

/** The server's folder for one that is only here. Nothing when the server has removed it. */
async function folderThere(cycle: FolderCycle, relative: string): Promise<FolderRow | undefined> {
  const { client, here, there } = cycle;
  const stamp = here.get(relative)!;
  const key = proofKey(stamp);
  const isSame = ([, receipt]: [string, FolderReceipt]) => proofKey(receipt) === key;
  const known = [...client.memory.folders].find(isSame) ?? [...cycle.dissolved].find(isSame);
  if (known) {
    const [source, { id }] = known;
    const isStillThere = there.get(source)?.id === id;
    if (isStillThere && !cycle.dissolved.has(source)) {
      const moved = await moveEmptyThere(cycle, source, relative);
      if (moved) return moved;
      // Made anew at its new place, it goes from the old one.
      cycle.dissolved.set(source, known[1]);
      client.memory.folders.delete(source);
    } else if (!isStillThere && isUnchanged(cycle, relative)) {
      cycle.removedThere.set(relative, stamp);
      return undefined;
    }
  }
  const row = await createFolderThere(client, relative, await parentThere(cycle, relative));
  there.set(relative, row);
  return row;
}

/** Nothing for a folder that can't move as it is. */
async function moveEmptyThere(
  cycle: FolderCycle,
  source: string,
  destination: string,
): Promise<FolderRow | undefined> {
  const { client, here, there, sides } = cycle;
  const tree = [...there].filter(([path]) => path === source || isWithin(path, source));
  const isWhole = tree.every(([path]) => here.has(rebased(path, source, destination)));
  const isSelected = isSelectedTree(client, source) && isSelectedTree(client, destination);
  if (!isWhole || !isSelected || hasAnyWithin(sides.remote, source)) return undefined;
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
  const { folders } = client.memory;
  for (const [path, receipt] of [...folders])
    if (path === source || isWithin(path, source)) {
      folders.delete(path);
      folders.set(rebased(path, source, destination), receipt);
    }
  return there.get(destination);
}

/** Whether a folder holds only what both sides had. Anything else keeps it. */
function isUnchanged({ client, sides, here }: FolderCycle, folder: string): boolean {
  if (!isSelectedTree(client, folder)) return false;
  const { files, folders } = client.memory;
  for (const [file, { hash }] of sides.local)
    if (isWithin(file, folder) && files.get(file)?.hash !== hash) return false;
  const known = new Set([...folders.values()].map(proofKey));
  for (const [path, stamp] of here)
    if (isWithin(path, folder) && !known.has(proofKey(stamp))) return false;
  return true;
}

export async function finishWorkspaceFolders(cycle: FolderCycle): Promise<void> {
  const { client, removedHere, removedThere } = cycle;
  if (removedHere.size + removedThere.size === 0) return;
  client.assertLocalCommit();
  const files = await client.fileList();
  const rows = await readSyncFolders(client);
  client.assertLocalCommit();
  selectedRoot(client, rows);
  cycle.there = selectedRows(client, rows);
  const deepestFirst = (one: string, other: string) => byDepth(other, one);
  for (const relative of [...removedThere.keys()].sort(deepestFirst))
    await removeHere(cycle, relative);
  for (const relative of [...removedHere.keys()].sort(deepestFirst))
    await removeThere(cycle, relative, files);
}

/** Without its receipt, a folder that stays counts as a new one in the next cycle. */
async function removeHere({ client, there, removedThere }: FolderCycle, relative: string) {
  const { memory, options, root } = client;
  client.assertLocalCommit();
  memory.folders.delete(relative);
  memory.save();
  const folder = safePath(root, relative);
  const { identity } = removedThere.get(relative)!;
  const status = lstatSync(folder, { bigint: true, throwIfNoEntry: false });
  const isSame = status?.isDirectory() && directoryStamp(status).identity === identity;
  if (there.has(relative) || !isSame || hasContent(folder)) return;
  if (!options.localDirectoryRemove)
    throw new Error("This client cannot safely retain a removed folder in recovery.");
  await options.localDirectoryRemove(relative, identity, () => client.assertLocalCommit());
}

/** Whether kept versions are all that is left, the file actions know better. */
function hasContent(folder: string): boolean {
  for (const name of folderNames(folder)) if (!name.startsWith(".tamwick-save-")) return true;
  return false;
}

async function removeThere(
  { client, there, removedHere }: FolderCycle,
  relative: string,
  files: { path: string }[],
) {
  const { memory, root } = client;
  client.assertLocalCommit();
  const row = there.get(relative);
  const isBack = entryAt(safePath(root, relative)) !== undefined;
  const isOther = row?.id !== removedHere.get(relative)!.id;
  const isNewIn = ([path, { id }]: [string, FolderRow]) =>
    isWithin(path, relative) && memory.folders.get(path)?.id !== id;
  if (!isBack && !isOther && ![...there].some(isNewIn)) {
    // Videos, for example, are only there. The folder stays with them, and away from here.
    const isFilled =
      files.some(({ path }) => isWithin(path, relative)) ||
      [...there.keys()].some((path) => isWithin(path, relative));
    if (isFilled) return;
    await deleteFolderThere(client, row!);
    there.delete(relative);
    client.assertLocalCommit();
  }
  memory.folders.delete(relative);
  memory.save();
}
