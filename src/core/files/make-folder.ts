// Creates a private folder, and those around it that are missing. Node's own way never ends
// where the system takes no new folder and says that it isn't there, as places do whose
// folders are mounted on demand.

import { mkdirSync, opendirSync, statSync } from "node:fs";
import path from "node:path";

export function makeFolder(folder: string): void {
  if (statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return;
  const parent = path.dirname(folder);
  if (parent !== folder) makeFolder(parent);
  try {
    mkdirSync(folder, { mode: 0o700 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    // Somebody else has just made it. Of anything but a folder, this says so.
    opendirSync(folder).closeSync();
  }
}
