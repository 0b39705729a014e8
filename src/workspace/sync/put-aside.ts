// Sync never writes over a file. What stands where another version has to go is put aside: what
// both sides knew becomes an earlier version of the file, or goes into the Trash where the server has
// removed the file. Anything newer stays beside it as a conflict copy that everyone sees.

import { randomBytes } from "node:crypto";
import { renameSync, rmdirSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { quietly } from "../../core/files/quietly";
import { openSafeFolder } from "../../core/files/open-safe-folder";
import type { FileStamp } from "../../core/files/read-regular-file";
import { safePath } from "../../core/files/safe-path";
import { sha256 } from "../../core/files/sha256";
import { cutText } from "../../core/model/text/cut-text";
import { decoratedWorkspaceName, isWorkspacePath } from "../../core/model/workspace-path";
import { isMovedFrom, isStill, type HashedFile } from "./hashed-file";
import { longestName } from "./name-length";
import { aboutOneEntry, asFileAction, savedMeanwhile } from "./one-entry";
import type { RunningCycle } from "./running-cycle";
import type { LocalEntry } from "./workspace-sync";

/**
 * For a file whose place the server's version takes, with all earlier ones. Gives the workspace
 * path of the copy; nothing where no file was. `kept` is where the file is by now, if it has left
 * its place already.
 */
export function conflictCopy(
  cycle: RunningCycle,
  relative: string,
  kept?: string,
): string | undefined {
  cycle.assertLocalCommit();
  const copy = conflictName(relative);
  const name = path.posix.basename(copy);
  const folder = openSafeFolder(cycle.root, relative);
  try {
    const file = kept ?? folder.at(path.posix.basename(relative));
    if (!entryAt(file)) return undefined;
    renameSync(file, folder.at(name));
  } finally {
    folder.close();
  }
  cycle.knowledge.fingerprints.delete(relative);
  return copy;
}

/** For a file that only has to leave its place: its earlier versions go along. */
async function giveOtherName(cycle: RunningCycle, relative: string): Promise<void> {
  const { localFileMove } = cycle.options;
  if (!localFileMove)
    throw aboutOneEntry(
      "A file that you had changed was removed on the server. Rename it here, and it is synced.",
    );
  const copy = conflictName(relative);
  await asFileAction(cycle, (check) => localFileMove(relative, copy, check));
  cycle.knowledge.fingerprints.delete(relative);
}

/**
 * Makes room for the server's newer version of a file, which is here as `there` tells. Gives the
 * absolute path of where it is now.
 */
export function makeRoom(
  cycle: RunningCycle,
  relative: string,
  { hash, size, stamp }: HashedFile,
): string | undefined {
  cycle.assertLocalCommit();
  const { keepVersion } = cycle.options;
  if (!keepVersion)
    throw aboutOneEntry("This client cannot safely retain the replaced version of a file.");
  // By the path under which the editors know the file.
  const file = safePath(cycle.config.root, relative);
  const place = keepVersion(file, { sha256: hash, bytes: size, stamp });
  cycle.knowledge.fingerprints.delete(relative);
  // Another program may have saved it up to the last moment.
  if (isMovedFrom(place, stamp)) return place;
  const copy = conflictCopy(cycle, relative, place);
  quietly(() => rmdirSync(path.dirname(place)));
  return copy && path.join(cycle.root, copy);
}

/** Takes away what was removed on the server. What somebody has written since then stays as a copy. */
export async function followRemoval(
  cycle: RunningCycle,
  relative: string,
  { hash }: LocalEntry,
): Promise<void> {
  const {
    memory,
    knowledge: { fingerprints },
  } = cycle;
  const file = safePath(cycle.root, relative);
  const known = fingerprints.get(relative);
  const isKnown = hash === memory.files.get(relative)!.hash && known && isStill(file, known.stamp);
  if (isKnown) await intoTrash(cycle, relative, known.stamp);
  else if (entryAt(file)) await giveOtherName(cycle, relative);
  memory.forget(relative);
}

/** Only what is still as it was: what another program saves until then stays. */
async function intoTrash(cycle: RunningCycle, relative: string, stamp: FileStamp): Promise<void> {
  const { localRemove } = cycle.options;
  if (!localRemove)
    throw aboutOneEntry("This client cannot safely retain a removed file in recovery.");
  const place = safePath(cycle.root, relative);
  await asFileAction(cycle, (check) =>
    localRemove(relative, async () => {
      await check();
      if (!isStill(place, stamp)) throw savedMeanwhile();
    }),
  );
  cycle.knowledge.fingerprints.delete(relative);
}

/** "Report (conflict 2025-03-04T05-06-07-089Z 0a1b2c).docx" */
export function conflictName(relative: string): string {
  const time = new Date().toISOString().replace(/[:.]/g, "-");
  return markedName(relative, `${time} ${randomBytes(3).toString("hex")}`);
}

/** Where a file waits on the server while others take its place. It is found there again. */
export function asideOf(place: string, { id }: { id: string }): string {
  return markedName(place, sha256(id).slice(0, 12));
}

/** With the same mark, the same name. */
function markedName(relative: string, mark: string): string {
  const end = relative.lastIndexOf("/") + 1;
  const [folder, name] = [relative.slice(0, end), relative.slice(end)];
  const suffix = ` (conflict ${mark})`;
  const [stem, extension] = decoratedWorkspaceName(name, "/").split("/") as [string, string];
  let copy = stem + suffix + extension;
  for (let length = stem.length; length > 0 && !fits(folder, copy); length -= 1)
    copy = cutText(stem, length - 1) + suffix + extension;
  return folder + copy;
}

function fits(folder: string, name: string): boolean {
  return isWorkspacePath(folder + name) && Buffer.byteLength(name) <= longestName;
}
