import { closeSync, fsyncSync, openSync, rmSync, writeSync } from "node:fs";
import { quietly } from "./quietly";

/** The pieces of a large file needn't be put together in memory first. */
export type FileContent = string | Uint8Array | readonly Uint8Array[];

/**
 * Writes a private file that must not exist yet. When this returns, its bytes are
 * on the disk; when it fails, the file is gone again. `whileOpen` gets the written file
 * for what must not go wrong when somebody exchanges it at its path.
 */
export function writeNewFile(
  filename: string,
  content: FileContent,
  whileOpen: (file: number) => void = () => {},
): void {
  const pieces = typeof content === "string" ? [Buffer.from(content)] : [content].flat();
  const file = openSync(filename, "wx", 0o600);
  try {
    try {
      for (const piece of pieces) {
        let written = 0;
        while (written < piece.length) written += writeSync(file, piece, written);
      }
      fsyncSync(file);
      whileOpen(file);
    } finally {
      closeSync(file);
    }
  } catch (error) {
    quietly(() => rmSync(filename, { force: true }));
    throw error;
  }
}
