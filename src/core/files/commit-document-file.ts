// Publishes a user's file. The new bytes are written aside first; then the file
// that stood there moves into a hidden folder beside it, as its earlier version,
// and the new one takes its place. A file that somebody else wrote meanwhile is
// never replaced. For the moment between the two steps nothing stands at the
// file's path, so callers note each commit (`onBegin`): `settleCommit` brings a
// noted one to its end after a crash at any step. Only `syncFolder` makes sure
// that the new file outlasts a power cut, too.

import { linkSync, renameSync, rmSync, type Stats } from "node:fs";
import path from "node:path";
import { entryAt } from "./entry-at";
import { fileError } from "./file-error";
import { keepAccess } from "./keep-access";
import { makeFolder } from "./make-folder";
import { quietly } from "./quietly";
import { defaultMaxBytes, hashRegularFile } from "./read-regular-file";
import { isOneFile } from "./is-one-file";
import {
  makeStage,
  newCommit,
  openStage,
  previousOf,
  type Commit,
  type OpenStage,
} from "./save-stage";
import { writeNewFile } from "./write-new-file";

/** The file that is about to be moved aside. */
export type RetireEntry = {
  id: string;
  target: string;
  /** Where its bytes are kept. */
  previous: string;
  sha256: string;
  bytes: number;
  created: number;
};

/** What fails when another program removes, changes or writes the file during a commit. */
const signsOfOthers = new Set(["ENOENT", "FILE_CHANGED", "EEXIST"]);

type CommitOptions = {
  /** SHA-256 of the file to replace. Without it, nothing may stand at the target. */
  expectedHash?: string | undefined;
  /** Called before anything is written. */
  onBegin?: (commit: Commit) => void;
  /** Called before the old file moves. What it returns is called if no old file is kept after all. */
  onRetire?: (entry: RetireEntry) => (() => void) | void;
  /** The largest old file that is kept. */
  maxPreviousBytes?: number;
};

export function commitDocumentFile(
  target: string,
  bytes: Uint8Array,
  { expectedHash, onBegin, onRetire, maxPreviousBytes = defaultMaxBytes }: CommitOptions = {},
): { id: string; previous?: string } {
  makeFolder(path.dirname(target));
  const commit = newCommit(target);
  const { id, created } = commit;
  const hashOf = (file: string) => hashRegularFile(file, { maxBytes: maxPreviousBytes });
  let discard: (() => void) | void;

  function retire(current: Stats, { target: standing, previous }: OpenStage, file: number) {
    const isKnown = current.isFile() && current.size <= maxPreviousBytes;
    if (!isKnown || hashOf(standing) !== expectedHash) throw changedWhileSaving();
    keepAccess(standing, file);
    discard = onRetire?.({
      id,
      target,
      previous: previousOf(commit),
      sha256: expectedHash,
      bytes: current.size,
      created,
    });
    renameSync(standing, previous);
    // Somebody may have written to it up to the last moment.
    if (hashOf(previous) !== expectedHash) throw changedWhileSaving();
  }

  onBegin?.(commit);
  let stage: OpenStage | undefined;
  try {
    const places = (stage = makeStage(commit));
    writeNewFile(places.pending, bytes, (file) => {
      assertLinksWork(places);
      const current = entryAt(places.target);
      if (Boolean(current) !== Boolean(expectedHash)) throw changedWhileSaving();
      if (current) retire(current, places, file);
    });
    putInPlace(places);
    return entryAt(places.previous) ? { id, previous: previousOf(commit) } : { id };
  } catch (error) {
    if (stage) putBack(stage);
    const { code = "" } = error as NodeJS.ErrnoException;
    throw signsOfOthers.has(code) ? changedWhileSaving() : error;
  } finally {
    if (!stage || !clearStage(stage)) quietly(() => discard?.());
    stage?.close();
  }
}

/** A hard link never replaces a file, which no other way of moving promises. */
function putInPlace({ pending, target }: OpenStage) {
  try {
    linkSync(pending, target);
  } catch (error) {
    // A network disk that is asked twice has done it and says that the name is taken.
    if (!isOneFile(pending, target)) throw error;
  }
}

/**
 * Leaves a commit that was cut off in one of two states: the new file stands and
 * the old one is kept as an earlier version, or the old file is back in its place
 * and nothing of the commit is left. "waiting" means that the old file could not
 * be put back yet; its bytes are kept.
 */
export function settleCommit(commit: Commit): "version kept" | "nothing kept" | "waiting" {
  const stage = openStage(commit);
  if (!stage) return "nothing kept";
  try {
    putBack(stage);
    if (!clearStage(stage)) return "nothing kept";
    return entryAt(stage.target) ? "version kept" : "waiting";
  } finally {
    stage.close();
  }
}

/** Where another file appeared at the path, both stay. */
function putBack({ previous, target }: OpenStage) {
  if (!entryAt(target) && entryAt(previous)) quietly(() => linkSync(previous, target));
  // A version with the live file's own bytes would change along with the file.
  if (isOneFile(previous, target)) quietly(() => rmSync(previous));
}

/** Returns whether the old file is kept in the stage. */
function clearStage({ pending, probe, previous, remove }: OpenStage): boolean {
  quietly(() => rmSync(probe, { force: true }));
  quietly(() => rmSync(pending, { force: true }));
  if (entryAt(previous)) return true;
  quietly(remove);
  return false;
}

function assertLinksWork({ pending, probe }: OpenStage) {
  try {
    linkSync(pending, probe);
    rmSync(probe);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    throw Object.assign(
      new Error(
        "This folder cannot safely publish a complete file. Your original and Recovery draft are unchanged.",
        { cause: error },
      ),
      { code },
    );
  }
}

function changedWhileSaving() {
  return fileError(
    "EXTERNAL_CHANGE",
    "The file changed while saving. Your draft is safe in Recovery. Save a separate copy to keep every version.",
  );
}
