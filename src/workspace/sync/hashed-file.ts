// The SHA-256 of a file that users may be writing to, together with the proof of when it
// holds: as long as the file's status is still the same.

import { constants, lstatSync, type Stats } from "node:fs";
import { open } from "node:fs/promises";
import { createHash } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import { isSameFile, readRegularFile, type FileStamp } from "../../core/files/read-regular-file";
import { sha256 } from "../../core/files/sha256";
import type { Check } from "../../core/services/workspace";
import { aboutOneEntry } from "./one-entry";
import type { LocalEntry } from "./workspace-sync";

export type HashedFile = LocalEntry & { stamp: FileStamp };

const pieceSize = 1024 * 1024; // bytes, as the next
/** Read at once: most files are small, and each wait for the disk takes longer than that. */
export const smallFile = 256 * 1024;
/** File systems count time in steps: two changes within one have the same time. */
const timeStep = 20; // ms
const openFlags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

/** Fails where the file changes meanwhile. `check` runs after each piece. */
export async function hashedFile(filename: string, check: Check): Promise<HashedFile> {
  const stamp = lstatSync(filename);
  await settled(stamp);
  const hash =
    stamp.size > smallFile
      ? await hashInPieces(filename, stamp, check)
      : hashAtOnce(filename, stamp);
  if (!isStill(filename, stamp)) throw stillWritten();
  return hashedAs(hash, stamp);
}

function hashAtOnce(filename: string, stamp: Stats): string {
  try {
    return sha256(readRegularFile(filename, { maxBytes: smallFile, expected: stamp }));
  } catch (error) {
    throw (error as NodeJS.ErrnoException).code === "FILE_CHANGED" ? stillWritten() : error;
  }
}

async function hashInPieces(filename: string, stamp: Stats, check: Check): Promise<string> {
  const file = await open(filename, openFlags);
  try {
    const hash = createHash("sha256");
    const piece = Buffer.allocUnsafe(pieceSize);
    for (;;) {
      const { bytesRead } = await file.read(piece);
      await check();
      if (bytesRead === 0) break;
      hash.update(piece.subarray(0, bytesRead));
    }
    if (!isSameFile(stamp, await file.stat())) throw stillWritten();
    return hash.digest("hex");
  } finally {
    await file.close();
  }
}

function stillWritten(): Error {
  return aboutOneEntry("A file is changing; retrying after it settles");
}

/** Whether the file at this place is the one that was hashed, and nobody has changed it. */
export function isStill(filename: string, stamp: FileStamp): boolean {
  const status = lstatSync(filename, { throwIfNoEntry: false });
  return status?.isFile() === true && isSameFile(status, stamp);
}

/** The same, once the file has moved to this place. A move changes only the time of the status. */
export function isMovedFrom(filename: string, stamp: FileStamp): boolean {
  const { ctimeMs } = lstatSync(filename);
  return isStill(filename, { ...stamp, ctimeMs });
}

/** Afterwards no later change can hide behind the time of the last one. */
async function settled({ ctimeMs }: FileStamp) {
  const age = Date.now() - ctimeMs;
  if (age >= 0 && age < timeStep) await pause(timeStep - age);
}

/** Keeps little of the status, which takes much memory. */
export function hashedAs(hash: string, { size, mtimeMs, ctimeMs, ino, dev }: Stats): HashedFile {
  return { hash, size, stamp: { size, mtimeMs, ctimeMs, ino, dev } };
}
