// The two small files of a connection: its settings, and the sealed credential of the
// pairing. A file that has grown or become something else is refused, not read.

import { closeSync, constants, fstatSync, openSync, readSync } from "node:fs";

export const largestConnectionFile = 65_536; // bytes

// A pipe that took the file's place would hold up an open that isn't told to return at once.
const openFlags = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

export function connectionBytes(filename: string): Buffer {
  const file = openSync(filename, openFlags);
  try {
    if (!fstatSync(file).isFile()) throw new Error("Invalid saved connection file.");
    const bytes = Buffer.alloc(largestConnectionFile + 1);
    let filled = 0;
    for (let read = 1; read > 0 && filled < bytes.length; filled += read)
      read = readSync(file, bytes, filled, bytes.length - filled, null);
    if (filled > largestConnectionFile)
      throw new Error("Saved connection file exceeds its size limit.");
    return bytes.subarray(0, filled);
  } finally {
    closeSync(file);
  }
}
