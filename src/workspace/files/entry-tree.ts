// A file or folder with everything below it, as it stood when it was looked at. An action
// walks it first and proves it once more right before it commits, so that nothing moves
// or is copied half changed.

import { lstatSync, type BigIntStats } from "node:fs";
import { isReservedName, isWorkspaceName, longestPath } from "../../core/model/workspace-path";
import type { Check } from "../../core/services/workspace";
import { entryStamp } from "../entry-identity";
import { folderNames } from "../folder-names";
import { takeTurns } from "../turns";

const mostEntries = 200_000;
const mostLevels = 128;

export type TreeEntry = {
  /** Its path below the top entry, beginning with "/"; empty for the top entry itself. */
  below: string;
  directory: boolean;
  stamp: string;
};

export type EntryTree = {
  /** The absolute path of the top entry. */
  top: string;
  /** Each folder comes before what is in it. */
  entries: TreeEntry[];
  /** Of all its files together, in bytes. */
  size: number;
  /** The hidden folders with earlier versions, by `below`. They go along, but aren't entries. */
  saves: string[];
};

type WalkOptions = {
  /** The workspace paths of the top entry, now and after the action: all below must fit both. */
  paths: readonly string[];
  check: Check;
};

export async function walkTree(top: string, { paths, check }: WalkOptions): Promise<EntryTree> {
  const tree: EntryTree = { top, entries: [], size: 0, saves: [] };
  const shown = paths.toSorted((one, other) => other.length - one.length)[0]!;
  const turn = takeTurns(check);

  async function visit(below: string, level: number) {
    await turn();
    if (level > mostLevels || tree.entries.length >= mostEntries)
      throw new Error("Move a smaller folder with at most 200,000 entries and 128 folder levels.");
    const status = lstatSync(top + below, { bigint: true, throwIfNoEntry: false });
    if (!status && !below.includes("\ufffd")) throw entryChanged();
    // A name that isn't proper text doesn't lead back to its entry.
    if (!status?.isFile() && !status?.isDirectory())
      throw new Error("This folder contains links or unsupported entries. No files were moved.");
    const directory = status.isDirectory();
    tree.entries.push({ below, directory, stamp: entryStamp(status) });
    if (!directory) {
      tree.size += Number(status.size);
      return;
    }
    for (const name of folderNames(top + below)) {
      const path = `${below}/${name}`;
      if (name.startsWith(".tamwick-save-")) tree.saves.push(path);
      if (isReservedName(name)) continue;
      if (!isWorkspaceName(name) || shown.length + path.length > longestPath)
        throw new Error(`Unsafe or unsupported file name: ${shown}${path}`);
      await visit(path, level + 1);
    }
  }

  await check();
  await visit("", 0);
  return tree;
}

/** The paths of all files below `top`, which stands for the path of the top entry. */
export function filesOf({ entries }: EntryTree, top: string): string[] {
  return entries.filter(({ directory }) => !directory).map(({ below }) => top + below);
}

export async function assertTree({ top, entries }: EntryTree, check: Check): Promise<void> {
  const turn = takeTurns(check);
  for (const { below, stamp } of entries) {
    await turn();
    const status = lstatSync(top + below, { bigint: true, throwIfNoEntry: false });
    if (!status || entryStamp(status) !== stamp) throw entryChanged();
  }
}

/** What may be moved or copied: a regular file or a folder, without following a link. */
export function selectedEntry(file: string): BigIntStats {
  const status = lstatSync(file, { bigint: true, throwIfNoEntry: false });
  if (!status?.isFile() && !status?.isDirectory())
    throw new Error("Choose a regular file or folder.");
  return status;
}

function entryChanged() {
  return new Error("A selected file or folder changed. Refresh local files before retrying.");
}
