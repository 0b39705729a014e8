import { statSync } from "node:fs";
import path from "node:path";

/**
 * Tells the folder of a file from another one that came to the same place: the empty place
 * of an unplugged drive, for example. Nothing where no folder is. Drives of the network
 * have another identity with each connection.
 */
export function folderIdentity(filename: string): string | undefined {
  try {
    const folder = statSync(path.dirname(filename), { bigint: true, throwIfNoEntry: false });
    // Another drive at the same plug has the same numbers.
    return folder && `${folder.dev}:${folder.ino}:${folder.birthtimeNs}`;
  } catch (error) {
    // A file stands where a folder of the path should be.
    if ((error as NodeJS.ErrnoException).code === "ENOTDIR") return undefined;
    throw error;
  }
}
