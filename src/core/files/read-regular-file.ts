// Reads a whole file that somebody else may be writing, moving or replacing at
// this moment. What comes back are the bytes of one file as it stood, or the read
// fails: never half of an old file and half of a new one, never what a link
// points to, and never a device or a pipe that would hold the application up.

import { createHash } from "node:crypto";
import {
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readSync,
  type Stats,
} from "node:fs";
import { entryAt } from "./entry-at";
import { fileError } from "./file-error";

/** 10 MiB */
export const defaultMaxBytes = 10 * 1024 * 1024;

// The first two don't exist on every system. A pipe that took the file's place
// would hold up an open that isn't told to return at once.
const openFlags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

const hashedAtOnce = 64 * 1024; // bytes

type ReadOptions = {
  /** In bytes. */
  maxBytes?: number;
  /** An earlier examination of the file, which must still hold. */
  expected?: Omit<FileStamp, "ctimeMs">;
};

export function readRegularFile(filename: string, options?: ReadOptions): Buffer<ArrayBuffer> {
  return reading(filename, options, (file, size) => {
    const bytes = Buffer.allocUnsafeSlow(size);
    readExactly(file, size, bytes);
    return bytes;
  });
}

/** The SHA-256 of the same bytes, which never stand in memory together. */
export function hashRegularFile(filename: string, options?: ReadOptions): string {
  return reading(filename, options, (file, size) => {
    const hash = createHash("sha256");
    readExactly(file, size, Buffer.allocUnsafe(hashedAtOnce), (piece) => hash.update(piece));
    return hash.digest("hex");
  });
}

function reading<Result>(
  filename: string,
  { maxBytes = defaultMaxBytes, expected }: ReadOptions = {},
  read: (file: number, size: number) => Result,
): Result {
  const found = lstatSync(filename);
  if (!found.isFile() || !Number.isSafeInteger(found.size) || found.size > maxBytes)
    throw new Error("Choose a regular file within the supported size limit.");
  if (expected && !isUntouched(expected, found)) throw changed();

  const file = openFound(filename);
  try {
    const opened = fstatSync(file);
    if (!opened.isFile() || !isSameFile(found, opened) || opened.size > maxBytes) throw changed();
    const result = read(file, opened.size);
    const standing = entryAt(filename);
    if (!isSameFile(opened, fstatSync(file)) || !standing || !isSameFile(opened, standing))
      throw changed();
    return result;
  } finally {
    closeSync(file);
  }
}

export type FileStamp = Pick<Stats, "size" | "mtimeMs" | "ctimeMs" | "ino" | "dev">;

/** The same file with, as far as the system can tell, the same content. */
export function isSameFile(one: FileStamp, other: FileStamp): boolean {
  return isUntouched(one, other) && one.ctimeMs === other.ctimeMs;
}

function isUntouched(one: NonNullable<ReadOptions["expected"]>, other: FileStamp): boolean {
  return (
    one.ino === other.ino &&
    one.dev === other.dev &&
    one.size === other.size &&
    one.mtimeMs === other.mtimeMs
  );
}

function openFound(filename: string): number {
  try {
    return openSync(filename, openFlags);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    // It stood there a moment ago: now it is gone, or a link.
    if (code === "ENOENT" || code === "ELOOP") throw changed();
    throw error;
  }
}

/** The buffer is filled again and again where it is shorter than the file. */
function readExactly(
  file: number,
  size: number,
  buffer: Buffer,
  onPiece?: (piece: Buffer) => void,
): void {
  for (let done = 0; done < size;) {
    const start = done % buffer.length;
    const read = readSync(file, buffer, start, Math.min(buffer.length - start, size - done), done);
    if (read === 0) throw changed();
    onPiece?.(buffer.subarray(start, start + read));
    done += read;
  }
  // A file that grew has a byte after the last one.
  if (readSync(file, Buffer.alloc(1), 0, 1, size) > 0) throw changed();
}

function changed() {
  return fileError(
    "FILE_CHANGED",
    "This file changed while it was being read. Refresh or try again. Your files are preserved.",
  );
}
