// The files of the workspace that take part in sync, with their hashes, and its folders. Nearly
// all are as they were in the last cycle: looking at them must cost little, and leave the main
// process time for everything else.

import { lstatSync } from "node:fs";
import path from "node:path";
import { explainedRead } from "../../core/files/explained";
import { isForbidden } from "../../core/files/may-change";
import { isSameFile, type FileStamp } from "../../core/files/read-regular-file";
import {
  isLockFile,
  isReservedName,
  isWorkspaceName,
  longestPath,
} from "../../core/model/workspace-path";
import type { Check } from "../../core/services/workspace";
import { folderNames } from "../folder-names";
import { takeTurns } from "../turns";
import { FolderList, type LocalFolders } from "./folders/local-folders";
import { hashedFile, type HashedFile } from "./hashed-file";
import { isAboutOneEntry } from "./one-entry";
import { Spellings } from "./spellings";
import type { RunningCycle } from "./running-cycle";
import type { LocalEntry } from "./workspace-sync";

export type LocalScan = {
  files: Map<string, LocalEntry>;
  folders: LocalFolders;
  /** Nothing here waits. Otherwise, what seems to be missing may stand where sync didn't look. */
  isWhole: boolean;
};

/**
 * `check` throws as soon as the cycle has to end. A file that is still the same has the same
 * entry. What can't take part in sync, though nobody said that it shouldn't, waits.
 */
export async function scanFiles(cycle: RunningCycle, check: Check): Promise<LocalScan> {
  cycle.assertLocalCommit();
  const {
    root,
    selections,
    knowledge: { fingerprints },
    memory,
    waiting,
  } = cycle;
  const files = new Map<string, HashedFile>();
  const list = new FolderList(cycle);
  const afterLook = takeTurns(check, 20);
  const afterReading = takeTurns(check);
  const hashedElsewhere = filesByIdentity(fingerprints);
  const takeNext = inOrder(fingerprints);
  let asKnown = 0;

  /** A folder that can't be looked into waits: its files would look as if they were deleted. */
  async function visit(folder: string) {
    try {
      await visitEntries(folder);
    } catch (error) {
      if (!folder || !isAboutOneEntry(error)) throw error;
      waiting.addInDoubt(folder, unreadable(error, folder));
    }
  }

  async function visitEntries(folder: string) {
    const place = path.join(root, folder);
    const prefix = folder && `${folder}/`;
    const spellings = new Spellings(
      memory.files,
      waiting,
      "Duplicate file names differ only by case.",
    );
    for (const name of folderNames(place)) {
      if (isReservedName(name) || isLockFile(name)) continue;
      const next = takeNext(prefix, name);
      const relative = next ? next[0] : prefix + name;
      const mode = cycle.modeFor(relative);
      const isOff = mode === "off";
      if (isOff && !selections.some((rule) => rule.path.startsWith(`${relative}/`))) continue;
      let known = next ? next[1] : fingerprints.get(relative);
      if (!known && (!isWorkspaceName(name) || relative.length > longestPath)) {
        waiting.addInDoubt(
          relative,
          `Unsafe or unsupported file name: ${relative}. Rename it, and it is synced.`,
        );
        continue;
      }
      const full = place + path.sep + name;
      const status = lstatSync(full, { throwIfNoEntry: false });
      if (status?.isSymbolicLink())
        waiting.addInDoubt(relative, "Remove links from the sync folder");
      // A name that isn't proper text doesn't lead back to its entry.
      if (!status && relative.includes("\ufffd"))
        waiting.addInDoubt(
          relative,
          "This filename cannot be represented safely. Give it another one.",
        );
      if (status?.isDirectory() && list.add(relative)) await visit(relative);
      if (status?.isFile() && !isOff && spellings.takes(relative)) {
        if (!known || !isSameFile(known.stamp, status)) {
          known = hashedElsewhere(status) ?? (await readable(cycle, relative, check));
          if (!known) continue;
          fingerprints.set(relative, known);
          await afterReading();
        } else if (next) asKnown += 1;
        files.set(relative, known);
      }
      await afterLook();
    }
  }

  await visit("");
  if (asKnown < files.size || asKnown < fingerprints.size) {
    fingerprints.clear();
    for (const [relative, known] of files) fingerprints.set(relative, known);
  }
  return { files, folders: list.folders, isWhole: waiting.isEmpty };
}

/** Nothing for a file that waits. */
async function readable(
  { root, waiting }: RunningCycle,
  relative: string,
  check: Check,
): Promise<HashedFile | undefined> {
  try {
    return await hashedFile(path.join(root, relative), check);
  } catch (error) {
    await check();
    if (!isAboutOneEntry(error)) throw error;
    waiting.addInDoubt(relative, unreadable(error, relative));
    return undefined;
  }
}

function unreadable(error: unknown, relative: string): string {
  const { message } = explainedRead(error, relative) as Error;
  return isForbidden(error)
    ? `${message} Change its access rights, or choose “Keep on this computer” for it in the connection settings.`
    : message;
}

/**
 * Gives a known file when it is the next one. A disk lists its files in the same order again, and
 * so they are kept in that order: to look up each of 100,000 takes as long as its status does.
 */
function inOrder(files: ReadonlyMap<string, HashedFile>) {
  const entries = files.entries();
  let next = entries.next().value;
  return (prefix: string, name: string): [string, HashedFile] | undefined => {
    const entry = next;
    const isThis =
      entry?.[0].length === prefix.length + name.length &&
      entry[0].endsWith(name) &&
      entry[0].startsWith(prefix);
    if (!isThis) return undefined;
    next = entries.next().value;
    return entry;
  };
}

/** Finds the files of a folder that was moved: they are at other places, and still the same. */
function filesByIdentity(fingerprints: ReadonlyMap<string, HashedFile>) {
  let known: Map<string, HashedFile> | undefined;
  const key = ({ dev, ino }: FileStamp) => `${dev}:${ino}`;
  return (status: FileStamp): HashedFile | undefined => {
    known ??= new Map([...fingerprints.values()].map((file) => [key(file.stamp), file]));
    const file = known.get(key(status));
    return file && isSameFile(file.stamp, status) ? file : undefined;
  };
}
