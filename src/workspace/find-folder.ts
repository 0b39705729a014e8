// Looks for a folder that has left its place, in the whole workspace.

import { opendirSync } from "node:fs";
import path from "node:path";
import { isReservedName } from "../core/model/workspace-path";
import { takeTurns } from "./turns";

/**
 * The first folder that is wanted, by its workspace path, those further up first. Hidden folders
 * of the application are offered, too, but not what is in them. Links lead nowhere.
 */
export async function findFolder(
  workspace: string,
  isWanted: (relative: string) => boolean,
): Promise<string | undefined> {
  const turn = takeTurns();
  const folders = [""];
  for (const folder of folders)
    for (const name of foldersIn(path.join(workspace, folder))) {
      const relative = path.posix.join(folder, name);
      if (isWanted(relative)) return relative;
      if (!isReservedName(name)) folders.push(relative);
      await turn();
    }
  return undefined;
}

function foldersIn(folder: string): string[] {
  const names: string[] = [];
  try {
    const open = opendirSync(folder, { bufferSize: 1_000 });
    try {
      for (let entry = open.readSync(); entry; entry = open.readSync())
        if (entry.isDirectory()) names.push(entry.name);
    } finally {
      open.closeSync();
    }
  } catch {
    // It has just gone, or is closed to this user: nothing is found in it.
  }
  return names;
}
