// The folders of the workspace that sync keeps alike on both sides.

import { lstatSync, opendirSync, type Dirent } from "node:fs";
import path from "node:path";
import { entryAt } from "../../../core/files/entry-at";
import { safePath } from "../../../core/files/safe-path";
import { isReservedName } from "../../../core/model/workspace-path";
import { isFolderPath } from "../../folder-path";
import { isAtOrBelow } from "../../sync-rules";
import { takeTurns } from "../../turns";
import { Spellings } from "../spellings";
import type { RunningCycle } from "../running-cycle";
import { directoryStamp, isSameDirectory, type DirectoryStamp } from "./directory-generation";

/** By workspace path. */
export type LocalFolders = Map<string, DirectoryStamp>;

const mostEntries = 200_000;
const mostFolders = 10_000;

/**
 * A folder with the action "Sync both ways" is synced. One that only
 * lies above such folders is there on both sides, but neither moved nor removed.
 */
export function folderRole(cycle: RunningCycle, relative: string): "sync" | "ancestor" | undefined {
  if (cycle.modeFor(relative) === "two-way") return "sync";
  const leadsToSync = cycle.selections.some(
    ({ path, mode }) => mode === "two-way" && path.startsWith(`${relative}/`),
  );
  return leadsToSync ? "ancestor" : undefined;
}

/** Whether a folder is synced with everything in it. */
export function isSelectedTree(cycle: RunningCycle, relative: string): boolean {
  return (
    folderRole(cycle, relative) === "sync" &&
    cycle.selections.every(({ path, mode }) => !isAtOrBelow(path, relative) || mode === "two-way")
  );
}

/** Collects folders as they are found, within the limits of what both sides can hold. */
export class FolderList {
  readonly folders: LocalFolders = new Map();
  readonly #cycle: RunningCycle;
  readonly #spellings: Spellings;

  constructor(cycle: RunningCycle) {
    this.#cycle = cycle;
    this.#spellings = new Spellings(
      cycle.memory.folders,
      cycle.waiting,
      "Duplicate local folder names differ only by case. Local folders are preserved.",
    );
  }

  /** Leaves out folders without a role. False for one that waits, with all that is in it. */
  add(relative: string): boolean {
    if (!folderRole(this.#cycle, relative)) return true;
    if (!isFolderPath(this.#cycle.serverPath(relative))) {
      const error = "This folder lies too deep for your server. Move it up, or shorten its path.";
      this.#cycle.waiting.addInDoubt(relative, error);
      return false;
    }
    if (!this.#spellings.takes(relative)) return false;
    if (this.folders.size === mostFolders)
      throw new Error(
        `The workspace exceeds the 10,000-folder sync limit. Local folders are preserved. Choose “Keep on this computer” for some of them in the connection settings, such as “${relative}”.`,
      );
    const folder = safePath(this.#cycle.root, relative);
    const status = lstatSync(folder, { bigint: true, throwIfNoEntry: false });
    if (!status?.isDirectory()) return false;
    this.folders.set(relative, directoryStamp(status));
    return true;
  }
}

/** The folders of this moment. The scan of the files has found them, too. */
export async function localFolderList(cycle: RunningCycle): Promise<LocalFolders> {
  cycle.assertLocalCommit();
  const list = new FolderList(cycle);
  const turn = takeTurns(() => cycle.assertOpen());
  let entries = 0;

  async function visit(folder: string) {
    for (const entry of entriesOf(path.join(cycle.root, folder))) {
      if (isReservedName(entry.name)) continue;
      entries += 1;
      if (entries > mostEntries)
        throw new Error(
          "The local folder tree exceeds the safe sync scan limit. Local folders are preserved. Choose “Keep on this computer” for some of them in the connection settings.",
        );
      await turn();
      if (entry.isFile()) continue;
      const relative = folder ? `${folder}/${entry.name}` : entry.name;
      if (!folderRole(cycle, relative)) continue;
      // The scan has told of names that aren't proper text.
      if (relative.includes("\ufffd") && !entryAt(path.join(cycle.root, relative))) continue;
      // The scan has told of links, too.
      if (entry.isDirectory() && list.add(relative)) await visit(relative);
    }
  }

  await visit("");
  return list.folders;
}

/** Whether all these folders are still where they were. */
export function areStillThere(cycle: RunningCycle, folders: LocalFolders): boolean {
  for (const [relative, stamp] of folders) {
    const status = lstatSync(path.join(cycle.root, relative), {
      bigint: true,
      throwIfNoEntry: false,
    });
    if (!status?.isDirectory() || !isSameDirectory(stamp, directoryStamp(status))) return false;
  }
  return true;
}

function* entriesOf(folder: string): Generator<Dirent> {
  const open = opendirSync(folder, { bufferSize: 1_000 });
  try {
    for (let entry = open.readSync(); entry; entry = open.readSync()) yield entry;
  } finally {
    open.closeSync();
  }
}

/** Fewest names first, so that a folder comes before those in it. */
export function byDepth(one: string, other: string): number {
  return one.split("/").length - other.split("/").length || (one < other ? -1 : 1);
}
