// The hidden folder beside a file in which a save prepares the new file, and which keeps the
// old one as an earlier version. Others may be able to write to the folder around it: so it is
// opened once, and what they put in its place is neither written to nor tidied up.

import { mkdirSync, readdirSync, rmdirSync } from "node:fs";
import path from "node:path";
import { fileError } from "./file-error";
import { openFolder, openOwnFolder, type OpenFolder } from "./open-folder";

export type Commit = {
  id: string;
  target: string;
  /** The hidden folder beside the target. */
  stage: string;
  /** Milliseconds since 1970. */
  created: number;
};

/** Paths that hold until it is closed, whatever happens to the folders. */
export type OpenStage = {
  target: string;
  /** The new file. */
  pending: string;
  probe: string;
  /** The old file. */
  previous: string;
  /** Removes the stage if it is empty. */
  remove(): void;
  close(): void;
};

export function newCommit(target: string): Commit {
  const id = crypto.randomUUID();
  const name = `.tamwick-save-${id}-${crypto.randomUUID().slice(0, 6)}`;
  return { id, target, stage: path.join(path.dirname(target), name), created: Date.now() };
}

/** Where a commit keeps the old file. */
export function previousOf({ stage, target }: Commit): string {
  return path.join(stage, nameOfPrevious(target));
}

const nameOfPrevious = (target: string) => `previous${path.extname(target)}`;

export function makeStage(commit: Commit): OpenStage {
  mkdirSync(commit.stage, { mode: 0o700 });
  const stage = openStage(commit);
  if (stage && readdirSync(path.dirname(stage.pending)).length === 0) return stage;
  stage?.close();
  throw fileError(
    "FILE_CHANGED",
    "Another program changed this folder at the same moment. Try again.",
  );
}

/** Nothing where no folder is: a link to one is none. */
export function openStage({ id, target, stage }: Commit): OpenStage | undefined {
  const around = openFolder(path.dirname(target));
  const place = around.at(path.basename(stage));
  let folder: OpenFolder;
  try {
    folder = openOwnFolder(place);
  } catch (error) {
    around.close();
    const { code = "" } = error as NodeJS.ErrnoException;
    if (["ENOENT", "ENOTDIR", "ELOOP"].includes(code)) return undefined;
    throw error;
  }
  const extension = path.extname(target);
  return {
    target: around.at(path.basename(target)),
    // By these names nobody else's files are taken for ours.
    pending: folder.at(`pending-${id}${extension}`),
    probe: folder.at(`probe-${id}`),
    previous: folder.at(nameOfPrevious(target)),
    remove: () => rmdirSync(place),
    close() {
      folder.close();
      around.close();
    },
  };
}
