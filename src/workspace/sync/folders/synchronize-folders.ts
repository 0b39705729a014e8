// Gives each side the folders that it lacks, before files are compared. Folders that one side
// has removed are only noted: they go at the end of the cycle, after their files.

import { lstatSync } from "node:fs";
import path from "node:path";
import { mayChange } from "../../../core/files/may-change";
import { safePath } from "../../../core/files/safe-path";
import { isLibraryFolder } from "../../../core/model/workspace-path";
import { aboutOneEntry, isAboutOneEntry } from "../one-entry";
import type { FolderReceipt } from "../sync-state";
import type { LocalEntry } from "../workspace-sync";
import { directoryStamp, type DirectoryStamp } from "./directory-generation";
import {
  parentOf,
  parentPaths,
  placesById,
  proofKey,
  selectedRoot,
  selectedRows,
  type FolderContext,
} from "./folder-context";
import { createRemote, readSyncFolders } from "./folder-rows";
import {
  areStillThere,
  byDepth,
  folderRole,
  isSelectedTree,
  localFolderList,
} from "./local-folders";
import { makeFolderHere, parentThere } from "./move-folders";
import { noteRoot, replaceReceipts } from "./prepare-folders";

export async function synchronizeWorkspaceFolders(context: FolderContext): Promise<void> {
  const { cycle } = context;
  const { memory } = cycle;
  const rows = await readSyncFolders(cycle);
  cycle.assertLocalCommit();
  context.root = selectedRoot(cycle, rows) ?? (await createRemote(cycle, "", null));
  context.there = selectedRows(cycle, rows);
  cycle.activeWorkspaceRoot = { id: context.root.id, path: context.root.path };
  if (!areStillThere(cycle, context.here)) context.here = await localFolderList(cycle);
  assertUnmoved(context);

  await makeFoldersThere(context);
  await makeFoldersHere(context);

  cycle.assertLocalCommit();
  noteRoot(cycle, context.root);
  replaceReceipts(memory.folders, currentReceipts(context));
  memory.save();
}

/** What has moved since the cycle began would pass for removed. The next cycle carries it over. */
function assertUnmoved({ cycle, there }: FolderContext) {
  const places = placesById(there);
  for (const [relative, { id }] of cycle.memory.folders)
    if ((places.get(id) ?? relative) !== relative)
      throw new Error("Server folders changed during listing; local folders are preserved.");
}

/** Those on both sides, and those that are still to be moved or removed. */
function currentReceipts(context: FolderContext): Map<string, FolderReceipt> {
  const { cycle, here, there, removedHere, removedThere } = context;
  const receipts = new Map<string, FolderReceipt>();
  for (const [relative, { identity, birthNs }] of here) {
    const id = there.get(relative)?.id;
    if (id && folderRole(cycle, relative) === "sync")
      receipts.set(relative, { id, identity, birthNs });
  }
  for (const [relative, receipt] of cycle.memory.folders)
    if (removedHere.has(relative) || removedThere.has(relative) || cycle.waiting.has(relative))
      receipts.set(relative, receipt);
  return receipts;
}

async function makeFoldersThere(context: FolderContext): Promise<void> {
  const { cycle, here, there, removedThere } = context;
  const {
    dissolved,
    memory: { folders },
  } = cycle;
  const known = new Map(
    [...dissolved, ...folders].map(([relative, receipt]) => [proofKey(receipt), relative]),
  );
  const hasNews = foldersWithNews(context);
  for (const relative of [...here.keys()].sort(byDepth)) {
    if (there.has(relative)) continue;
    const stamp = here.get(relative)!;
    const place = known.get(proofKey(stamp));
    const receipt = place === undefined ? undefined : (folders.get(place) ?? dissolved.get(place));
    if (receipt && there.get(place!)?.id !== receipt.id) {
      // The server has removed it. Whatever is new in it keeps it, and library folders stay.
      const mayGo = isSelectedTree(cycle, relative) && !isLibraryFolder(relative);
      if (mayGo && !hasNews(relative)) {
        removedThere.set(relative, stamp);
        continue;
      }
    } else if (receipt && !dissolved.has(place!)) {
      // Made anew at its new place, it goes from the old one.
      dissolved.set(place!, receipt);
      folders.delete(place!);
    }
    const parentId = await parentThere(context, relative);
    there.set(relative, await createRemote(cycle, relative, parentId));
  }
}

/** Tells folders that hold more than both sides had, at any depth. What has moved away goes after it. */
function foldersWithNews({ cycle, sides, here }: FolderContext): (folder: string) => boolean {
  const { files, folders } = cycle.memory;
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

async function makeFoldersHere({ cycle, here, there, removedHere }: FolderContext): Promise<void> {
  const {
    dissolved,
    memory: { folders },
  } = cycle;
  const onlyThere = [...there].filter(([relative]) => !here.has(relative));
  for (const [relative, row] of onlyThere.sort(([one], [other]) => byDepth(one, other))) {
    // Where the server has moved a dissolved folder, its files come here.
    const known = folders.get(relative) ?? dissolved.get(relative);
    if (known?.id === row.id) removedHere.set(relative, row);
    else if (parentOf(relative) && !here.has(parentOf(relative))) continue;
    else if (!mayChange(path.join(cycle.root, parentOf(relative))))
      cycle.waiting.addClosed(parentOf(relative) || relative, [relative]);
    else
      try {
        here.set(relative, await madeHere(cycle, relative));
      } catch (error) {
        if (!isAboutOneEntry(error)) throw error;
        cycle.waiting.addInDoubt(relative, error);
      }
  }
}

async function madeHere(cycle: FolderContext["cycle"], relative: string): Promise<DirectoryStamp> {
  await makeFolderHere(cycle, relative);
  const place = safePath(cycle.root, relative);
  const status = lstatSync(place, { bigint: true, throwIfNoEntry: false });
  if (!status?.isDirectory()) throw aboutOneEntry("The incoming folder was not published.");
  return directoryStamp(status);
}
