// Removes the folders that the other side has removed, at the end of a cycle and only if
// nothing at all is left in them. One that must stay loses its receipt: in the next cycle it
// is a new folder, which the other side gets again.

import { lstatSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../../core/files/entry-at";
import { safePath } from "../../../core/files/safe-path";
import { isLockFile, isReservedName } from "../../../core/model/workspace-path";
import { entryIdentity } from "../../entry-identity";
import { folderNames } from "../../folder-names";
import { isAtOrBelow } from "../../sync-rules";
import { isStill } from "../hashed-file";
import { asFileAction, isAboutOneEntry } from "../one-entry";
import type { FolderRow } from "../server-rows";
import { directoryStamp } from "./directory-generation";
import { isWithin, selectedRoot, selectedRows, type FolderContext } from "./folder-context";
import { deleteFolderThere, readSyncFolders } from "./folder-rows";
import { byDepth } from "./local-folders";
import { hasAnyWithin } from "./move-folders";

/**
 * A folder that was removed on the server with all its files goes into the Trash as a whole, so that
 * it can be restored as one. Where anything in it is new or still elsewhere, its files go one by one.
 */
export async function trashRemovedFolders(context: FolderContext): Promise<void> {
  const { cycle, sides, here, removedThere } = context;
  const {
    memory,
    waiting,
    options,
    knowledge: { fingerprints },
  } = cycle;
  const { localRemove } = options;
  if (!localRemove || removedThere.size === 0) return;
  const ids = new Set([...sides.remote.values()].map(({ id }) => id));
  const isKnown = (place: string) => {
    const [entry, base, known] = [
      sides.local.get(place),
      memory.files.get(place),
      fingerprints.get(place),
    ];
    if (!entry) return removedThere.has(place);
    const isOld = entry.hash === base?.hash && !ids.has(base.id);
    return isOld && known !== undefined && isStill(safePath(cycle.root, place), known.stamp);
  };
  for (const folder of [...removedThere.keys()].sort(byDepth)) {
    if (!removedThere.has(folder) || !hasAnyWithin(sides.local, folder)) continue;
    const place = safePath(cycle.root, folder);
    const isBusy = waiting.has(folder) || waiting.isIn(folder) || options.isOpen?.(place);
    if (isBusy || !entriesIn(cycle.root, folder).every(isKnown)) continue;
    try {
      await asFileAction(cycle, (check) => localRemove(folder, check));
    } catch (error) {
      if (!isAboutOneEntry(error)) throw error;
      waiting.addInDoubt(folder, error);
      continue;
    }
    const tables = [sides.local, memory.files, memory.folders, fingerprints, here, removedThere];
    for (const table of tables as Map<string, unknown>[])
      for (const gone of [...table.keys()]) if (isAtOrBelow(gone, folder)) table.delete(gone);
    memory.save();
  }
}

/** By workspace path, but for our own hidden ones and lock files. */
function entriesIn(root: string, folder: string): string[] {
  return [...folderNames(safePath(root, folder))]
    .filter((name) => !isReservedName(name) && !isLockFile(name))
    .flatMap((name) => {
      const relative = `${folder}/${name}`;
      const isFolder = entryAt(path.join(root, relative))?.isDirectory();
      return isFolder ? [relative, ...entriesIn(root, relative)] : [relative];
    });
}

export async function finishWorkspaceFolders(context: FolderContext): Promise<void> {
  const { cycle, removedHere, removedThere } = context;
  if (removedHere.size + removedThere.size === 0) return;
  cycle.assertLocalCommit();
  const files = await cycle.fileList();
  const rows = await readSyncFolders(cycle);
  cycle.assertLocalCommit();
  selectedRoot(cycle, rows);
  context.there = selectedRows(cycle, rows);
  const inTurn = (folders: Iterable<string>) =>
    [...folders]
      .filter((folder) => !cycle.waiting.isIn(folder))
      .sort((one, other) => byDepth(other, one)); // deepest first
  // A tab may still show a file that was in it, and save it there again.
  const isOpen = (folder: string) => cycle.options.isOpen?.(safePath(cycle.root, folder));
  for (const relative of inTurn(removedThere.keys()))
    if (!isOpen(relative)) await removeHere(context, relative);
  for (const relative of inTurn(removedHere.keys())) await removeThere(context, relative, files);
}

async function removeHere(context: FolderContext, relative: string) {
  const { memory } = context.cycle;
  await removeIfEmpty(context, relative);
  // Where something is in it after all, it stays as a new folder.
  memory.folders.delete(relative);
  memory.save();
}

async function removeIfEmpty({ cycle, there, removedThere }: FolderContext, relative: string) {
  const { options, root } = cycle;
  cycle.assertLocalCommit();
  const folder = safePath(root, relative);
  const { identity } = removedThere.get(relative)!;
  const status = lstatSync(folder, { bigint: true, throwIfNoEntry: false });
  if (!status?.isDirectory() || directoryStamp(status).identity !== identity) return;
  if (there.has(relative) || hasContent(folder)) return;
  const expected = entryIdentity(status);
  const { localDirectoryRemove } = options;
  if (!localDirectoryRemove) return;
  try {
    await asFileAction(cycle, (check) => localDirectoryRemove(relative, expected, check));
  } catch (error) {
    if (!isAboutOneEntry(error)) throw error;
  }
}

/** Whether kept versions are all that is left, the file actions know better. */
function hasContent(folder: string): boolean {
  for (const name of folderNames(folder)) if (!name.startsWith(".tamwick-save-")) return true;
  return false;
}

async function removeThere(
  { cycle, there, removedHere }: FolderContext,
  relative: string,
  files: { path: string }[],
) {
  const { memory, root } = cycle;
  cycle.assertLocalCommit();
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
    await deleteFolderThere(cycle, row!);
    there.delete(relative);
    cycle.assertLocalCommit();
  }
  memory.folders.delete(relative);
  memory.save();
}
