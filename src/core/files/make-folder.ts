// Creates a folder, and those around it that are missing. Node's own way never ends where the
// system takes no new folder and says that it isn't there, as places do whose folders are
// mounted on demand. So every folder with a path from outside is made here.

import { mkdirSync, opendirSync, statSync } from "node:fs";
import path from "node:path";

/** Nobody else may look into it, unless `mode` says so. */
export function makeFolder(folder: string, mode = 0o700): void {
  if (statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return;
  const parent = path.dirname(folder);
  if (parent !== folder) makeFolder(parent, mode);
  try {
    mkdirSync(folder, { mode });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    // Somebody else has just made it. Of anything but a folder, this says so.
    opendirSync(folder).closeSync();
  }
}
