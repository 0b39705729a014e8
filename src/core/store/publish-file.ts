// Puts a file in its place under a note, so that a crash in the middle is mended by
// the next start, and records the file that it replaces as an earlier version.

import { accessSync, constants, type Stats } from "node:fs";
import { commitDocumentFile } from "../files/commit-document-file";
import { entryAt } from "../files/entry-at";
import { explained } from "../files/explained";
import { quietly } from "../files/quietly";
import { defaultMaxBytes, hashRegularFile, isSameFile } from "../files/read-regular-file";
import { sha256 } from "../files/sha256";
import type { SpareRoom } from "./spare-room";
import { abandonSave, keepNote, noteOf, type SaveNote } from "./unfinished-saves";
import { dropVersionRecord, recordVersion } from "./version-history";

type PublishOptions = {
  /** SHA-256 of the file to replace. Without it, nothing may stand at the target. */
  expectedHash: string | undefined;
  maxPreviousBytes?: number;
  /** The open file that is saved. */
  session?: string;
};

/** Where saves are noted and versions recorded. */
type SaveRecords = { recoveryDirectory: string; spareRoom: SpareRoom };

/**
 * Returns the note. The caller takes it away when all that hangs on the save is done. A full
 * data directory stops no save: a new file needs no note, and for others there is room kept.
 */
export function publishFile(
  { recoveryDirectory, spareRoom }: SaveRecords,
  target: string,
  bytes: Uint8Array,
  options: PublishOptions,
): SaveNote {
  return spareRoom.lend(() => publish(recoveryDirectory, target, bytes, options));
}

function publish(
  recoveryDirectory: string,
  target: string,
  bytes: Uint8Array,
  { session, ...expected }: PublishOptions,
): SaveNote {
  const save: { note?: SaveNote } = {};
  const hash = sha256(bytes);
  try {
    commitDocumentFile(target, bytes, {
      ...expected,
      onBegin: (commit) => {
        const note = (save.note = noteOf({ ...commit, sha256: hash, session }));
        // Where nothing is replaced, a crash leaves nothing to put back.
        if (expected.expectedHash === undefined) quietly(() => keepNote(recoveryDirectory, note));
        else keepNote(recoveryDirectory, note);
      },
      onRetire: (entry) => {
        recordVersion(recoveryDirectory, entry);
        return () => dropVersionRecord(recoveryDirectory, entry);
      },
    });
    return save.note!;
  } catch (error) {
    if (save.note) abandonSave(recoveryDirectory, save.note);
    throw error;
  }
}

/** A file at the place of a save, as it was found. */
export type StandingFile = { status: Stats; hash: string };

export function standingFile(target: string, maxBytes = defaultMaxBytes): StandingFile | undefined {
  try {
    const status = entryAt(target);
    if (!status) return undefined;
    if (!status.isFile()) throw new Error("Choose a regular file.");
    if (isWriteProtected(target, status))
      throw new Error("This file is write-protected. Save a separate copy under another name.");
    return { status, hash: hashRegularFile(target, { maxBytes, expected: status }) };
  } catch (error) {
    throw explained(error, "Your latest edits are still open here.");
  }
}

/** Replacing a file takes only rights on its folder, so its own have to be asked for. */
function isWriteProtected(file: string, { mode }: Stats): boolean {
  if ((mode & 0o222) === 0) return true; // An administrator could write to it all the same.
  try {
    accessSync(file, constants.W_OK);
    return false;
  } catch (error) {
    return ["EACCES", "EPERM"].includes((error as NodeJS.ErrnoException).code ?? "");
  }
}

/** Whether the place is still as it was found. */
export function stillStands(target: string, found: StandingFile | undefined): boolean {
  const status = entryAt(target);
  if (!status || !found) return !status && !found;
  if (isSameFile(found.status, status)) return true;
  return found.status.size === status.size && standingFile(target)?.hash === found.hash;
}
