// Notes of the saves under way. A save is noted before it touches anything and
// its note goes when all of it is done, so the notes that a start finds are the
// saves that a crash cut off. Each of them is brought to its end: a file that
// was just moved aside gets its bytes back.

import { readFileSync, readdirSync, rmSync } from "node:fs";
import path from "node:path";
import { removeUnfinishedFiles } from "../files/atomic-file";
import { settleCommit } from "../files/commit-document-file";
import { entryAt } from "../files/entry-at";
import { makeFolder } from "../files/make-folder";
import { hashRegularFile, readRegularFile } from "../files/read-regular-file";
import { previousOf, type Commit } from "../files/save-stage";
import { sha256 } from "../files/sha256";
import { syncFolder } from "../files/sync-folder";
import { writeNewFile } from "../files/write-new-file";
import { dropVersionRecord, historyFolder, recordVersion } from "./version-history";

export type SaveNote = Commit & {
  version: 1;
  /** SHA-256 of the new bytes. */
  sha256: string;
  /** The open file that is being saved. Absent for a copy. */
  session?: string | undefined;
  /** Tells the target's folder from another one at the same path. */
  folder: number;
};

const notesFolder = (recoveryDirectory: string) => path.join(recoveryDirectory, "unfinished-saves");
const noteFile = (recoveryDirectory: string, id: string) =>
  path.join(notesFolder(recoveryDirectory), `${id}.json`);

export function noteOf(save: Commit & Pick<SaveNote, "sha256" | "session">): SaveNote {
  return { version: 1, ...save, folder: entryAt(path.dirname(save.target))!.ino };
}

export function keepNote(recoveryDirectory: string, note: SaveNote): void {
  makeFolder(notesFolder(recoveryDirectory));
  // The note must be on the disk before the save's first step is. It needs no
  // atomic write: half a note means that nothing has begun.
  writeNewFile(noteFile(recoveryDirectory, note.id), JSON.stringify(note));
  try {
    syncFolder(notesFolder(recoveryDirectory));
  } catch (error) {
    forgetSave(recoveryDirectory, note);
    throw error;
  }
}

export function forgetSave(recoveryDirectory: string, { id }: SaveNote): void {
  rmSync(noteFile(recoveryDirectory, id), { force: true });
}

/**
 * Brings all noted saves to their end. Must run before anything reads the files
 * themselves. Saves that reached their file are handed on. One that can't be
 * finished now, because its drive isn't there, waits for another start.
 */
export function finishSaves(
  recoveryDirectory: string,
  onPublished: (note: SaveNote) => void,
): void {
  if (!entryAt(notesFolder(recoveryDirectory))) return;
  for (const name of readdirSync(notesFolder(recoveryDirectory))) {
    const file = path.join(notesFolder(recoveryDirectory), name);
    try {
      const note = parseNote(readFileSync(file, "utf8"));
      if (note && !finishSave(recoveryDirectory, note)) continue;
      if (note && isPublished(note)) onPublished(note);
      rmSync(file, { force: true });
    } catch {
      // A drive that answers with errors is as good as none: the note waits.
      continue;
    }
  }
}

/** Ends a save that failed. What can't be put right at once waits for the next start. */
export function abandonSave(recoveryDirectory: string, note: SaveNote): void {
  try {
    if (finishSave(recoveryDirectory, note)) forgetSave(recoveryDirectory, note);
  } catch {
    return;
  }
}

/** Returns whether the save is over, one way or the other. */
function finishSave(recoveryDirectory: string, note: SaveNote): boolean {
  const folder = entryAt(path.dirname(note.target));
  // Where a drive is not connected, another folder may stand in its place.
  if (!folder || (!entryAt(note.stage) && folder.ino !== note.folder)) return false;
  const outcome = settleCommit(note);
  const history = historyFolder(recoveryDirectory, note.target);
  if (entryAt(history)) removeUnfinishedFiles(history);
  if (outcome === "nothing kept") dropVersionRecord(recoveryDirectory, note);
  if (outcome === "version kept") recordKeptVersion(recoveryDirectory, note);
  return outcome !== "waiting";
}

/** A power cut can take the record with it when the data directory has a disk of its own. */
function recordKeptVersion(recoveryDirectory: string, note: SaveNote) {
  const { id, target, created } = note;
  const previous = previousOf(note);
  const kept = readRegularFile(previous, { maxBytes: Infinity });
  recordVersion(recoveryDirectory, {
    id,
    target,
    previous,
    sha256: sha256(kept),
    bytes: kept.length,
    created,
  });
}

function isPublished(note: SaveNote): boolean {
  if (!entryAt(note.target)?.isFile()) return false;
  return hashRegularFile(note.target, { maxBytes: Infinity }) === note.sha256;
}

/** Nothing for a note that was cut off while it was written. */
function parseNote(text: string): SaveNote | undefined {
  try {
    return JSON.parse(text) as SaveNote;
  } catch {
    return undefined;
  }
}
