// Publishes a user's file. The new bytes are written aside first; then the file
// that stood there moves into a hidden folder beside it, as its earlier version,
// and the new one takes its place. A file that somebody else wrote meanwhile is
// never replaced. For the moment between the two steps nothing stands at the
// file's path, so callers note each commit (`onBegin`): `settleCommit` brings a
// noted one to its end after a crash at any step. Only `syncFolder` makes sure
// that the new file outlasts a power cut, too.

import { linkSync, mkdirSync, renameSync, rmSync, rmdirSync, type Stats } from "node:fs";
import path from "node:path";
import { entryAt } from "./entry-at";
import { fileError } from "./file-error";
import { keepAccess } from "./keep-access";
import { makeFolder } from "./make-folder";
import { quietly } from "./quietly";
import { defaultMaxBytes, hashRegularFile } from "./read-regular-file";
import { isOneFile } from "./is-one-file";
import { writeNewFile } from "./write-new-file";

export type Commit = {
  id: string;
  target: string;
  /** The hidden folder beside the target. */
  stage: string;
  /** Milliseconds since 1970. */
  created: number;
};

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
  const folder = path.dirname(target);
  makeFolder(folder);
  const id = crypto.randomUUID();
  const stage = path.join(folder, `.tamwick-save-${id}-${crypto.randomUUID().slice(0, 6)}`);
  const commit = { id, target, stage, created: Date.now() };
  const { pending, probe, previous } = stagedFiles(commit);
  const hashOf = (file: string) => hashRegularFile(file, { maxBytes: maxPreviousBytes });
  let discard: (() => void) | void;

  function retire(current: Stats) {
    const isKnown = current.isFile() && current.size <= maxPreviousBytes;
    if (!isKnown || hashOf(target) !== expectedHash) throw changedWhileSaving();
    keepAccess(target, pending);
    discard = onRetire?.({
      id,
      target,
      previous,
      sha256: expectedHash,
      bytes: current.size,
      created: commit.created,
    });
    renameSync(target, previous);
    // Somebody may have written to it up to the last moment.
    if (hashOf(previous) !== expectedHash) throw changedWhileSaving();
  }

  onBegin?.(commit);
  try {
    mkdirSync(stage, { mode: 0o700 });
    writeNewFile(pending, bytes);
    assertLinksWork(pending, probe);
    const current = entryAt(target);
    if (Boolean(current) !== Boolean(expectedHash)) throw changedWhileSaving();
    if (current) retire(current);
    // A hard link never replaces a file, which no other way of moving promises.
    linkSync(pending, target);
  } catch (error) {
    putBack(commit);
    const { code = "" } = error as NodeJS.ErrnoException;
    throw signsOfOthers.has(code) ? changedWhileSaving() : error;
  } finally {
    if (!clearStage(commit)) quietly(() => discard?.());
  }
  return entryAt(previous) ? { id, previous } : { id };
}

/**
 * Leaves a commit that was cut off in one of two states: the new file stands and
 * the old one is kept as an earlier version, or the old file is back in its place
 * and nothing of the commit is left. "waiting" means that the old file could not
 * be put back yet; its bytes are kept.
 */
export function settleCommit(commit: Commit): "version kept" | "nothing kept" | "waiting" {
  putBack(commit);
  if (!clearStage(commit)) return "nothing kept";
  return entryAt(commit.target) ? "version kept" : "waiting";
}

/** Where another file appeared at the path, both stay. */
function putBack(commit: Commit) {
  const { previous } = stagedFiles(commit);
  if (!entryAt(commit.target) && entryAt(previous))
    quietly(() => linkSync(previous, commit.target));
  // A version with the live file's own bytes would change along with the file.
  if (isOneFile(previous, commit.target)) quietly(() => rmSync(previous));
}

/** Returns whether the old file is kept in the stage. */
function clearStage(commit: Commit): boolean {
  const { pending, probe, previous } = stagedFiles(commit);
  quietly(() => rmSync(probe, { force: true }));
  quietly(() => rmSync(pending, { force: true }));
  if (entryAt(previous)) return true;
  quietly(() => rmdirSync(commit.stage));
  return false;
}

/** The files that a commit may have in its stage. */
export function stagedFiles({ target, stage }: Commit) {
  const extension = path.extname(target);
  return {
    pending: path.join(stage, `pending${extension}`),
    previous: path.join(stage, `previous${extension}`),
    probe: path.join(stage, "probe"),
  };
}

function assertLinksWork(pending: string, probe: string) {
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
