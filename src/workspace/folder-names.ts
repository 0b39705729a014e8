// The names in a folder, which may be hundreds of thousands: they come in small lots, so
// that the main process can do something else in between.

import { opendirSync } from "node:fs";
import path from "node:path";
import { takeTurns } from "./turns";

export function* folderNames(folder: string): Generator<string> {
  const open = opendirSync(folder, { bufferSize: 1_000 });
  try {
    for (let entry = open.readSync(); entry; entry = open.readSync()) yield entry.name;
  } finally {
    open.closeSync();
  }
}

export async function hasName(
  folder: string,
  isWanted: (name: string) => boolean,
): Promise<boolean> {
  const turn = takeTurns();
  for (const name of folderNames(folder)) {
    if (isWanted(name)) return true;
    await turn();
  }
  return false;
}

/**
 * Whether a path is there in exactly this spelling. Folders that don't tell letter cases
 * apart would show an entry under others, too.
 */
export async function exactEntry(root: string, relative: string): Promise<boolean> {
  let folder = root;
  for (const component of relative.split("/")) {
    if (!(await hasName(folder, (name) => name === component))) return false;
    folder = path.join(folder, component);
  }
  return true;
}
