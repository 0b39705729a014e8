// Puts a file in its place under a note, so that a crash in the middle is mended by
// the next start, and records the file that it replaces as an earlier version.

import type { Stats } from "node:fs";
import { commitDocumentFile } from "../files/commit-document-file";
import { entryAt } from "../files/entry-at";
import { explained } from "../files/explained";
import { defaultMaxBytes, isSameFile, readRegularFile } from "../files/read-regular-file";
import { sha256 } from "../files/sha256";
import { abandonSave, noteSave, type SaveNote } from "./unfinished-saves";
import { dropVersionRecord, recordVersion } from "./version-history";

type PublishOptions = {
  /** SHA-256 of the file to replace. Without it, nothing may stand at the target. */
  expectedHash: string | undefined;
  maxPreviousBytes?: number;
  /** The open file that is saved. */
  session?: string;
};

/** Returns the note. The caller takes it away when all that hangs on the save is done. */
export function publishFile(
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
        save.note = noteSave(recoveryDirectory, { ...commit, sha256: hash, session });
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
    return { status, hash: sha256(readRegularFile(target, { maxBytes, expected: status })) };
  } catch (error) {
    throw explained(error, "Your latest edits are still open here.");
  }
}

/** Whether the place is still as it was found. */
export function stillStands(target: string, found: StandingFile | undefined): boolean {
  const status = entryAt(target);
  if (!status || !found) return !status && !found;
  if (isSameFile(found.status, status)) return true;
  return found.status.size === status.size && standingFile(target)?.hash === found.hash;
}
