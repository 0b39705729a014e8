// Looks for a hidden folder of the application whose place another program has moved.

import { opendirSync, type Dirent } from "node:fs";
import path from "node:path";
import { isReservedName } from "../../core/model/workspace-path";
import { takeTurns } from "../turns";

/** Gives its workspace path. Nothing is looked for in hidden folders, and links lead nowhere. */
export async function findEntry(workspace: string, name: string): Promise<string | undefined> {
  const turn = takeTurns();
  const folders = [""];
  for (const folder of folders)
    for (const entry of entriesIn(path.join(workspace, folder))) {
      const relative = path.posix.join(folder, entry.name);
      if (entry.name === name) return relative;
      if (entry.isDirectory() && !isReservedName(entry.name)) folders.push(relative);
      await turn();
    }
  return undefined;
}

function* entriesIn(folder: string): Generator<Dirent> {
  let open;
  try {
    open = opendirSync(folder, { bufferSize: 1_000 });
  } catch {
    return; // it has just gone, or is closed to this user: nothing is found in it
  }
  try {
    for (let entry = open.readSync(); entry; entry = open.readSync()) yield entry;
  } finally {
    open.closeSync();
  }
}
