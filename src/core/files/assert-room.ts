// Refuses a copy that would fill the disk: its beginning would stay there, and nothing else could
// be saved any more.

import { statfsSync } from "node:fs";

/** `size` is in bytes. */
export function assertRoom(folder: string, size: number): void {
  const { blocks, bavail, bsize } = statfsSync(folder);
  const isKnown = blocks > 0; // some network disks don't tell
  if (isKnown && size > bavail * bsize)
    throw new Error("The disk has no room for this copy. Your files are preserved.");
}
