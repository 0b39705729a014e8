import { closeSync, fsyncSync, openSync, rmSync, writeSync } from "node:fs";

/**
 * Writes a private file that must not exist yet. When this returns, its bytes are
 * on the disk; when it fails, the file is gone again.
 */
export function writeNewFile(filename: string, bytes: Uint8Array | string): void {
  const content = typeof bytes === "string" ? Buffer.from(bytes) : bytes;
  const file = openSync(filename, "wx", 0o600);
  try {
    try {
      let written = 0;
      while (written < content.length) written += writeSync(file, content, written);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  } catch (error) {
    rmSync(filename, { force: true });
    throw error;
  }
}
