import { closeSync, fsyncSync, openSync } from "node:fs";

// What systems answer that can't open or sync a folder, or may not read this one.
const unsupported = new Set(["EACCES", "EBADF", "EINVAL", "EISDIR", "ENOTSUP", "EPERM"]);

/** Makes sure that the names in a folder outlast a power cut, where the system can do that. */
export function syncFolder(folder: string): void {
  try {
    const opened = openSync(folder, "r");
    try {
      fsyncSync(opened);
    } finally {
      closeSync(opened);
    }
  } catch (error) {
    if (!unsupported.has((error as NodeJS.ErrnoException).code ?? "")) throw error;
  }
}
