// The file of the sync state. What it says decides which files are deleted on the other
// side, so nobody may slip in another one: no link is followed, and the file and its folder
// are looked at again after each step. A failed write leaves the file as it was.

import {
  closeSync,
  constants,
  fstatSync,
  fsyncSync,
  lstatSync,
  openSync,
  readSync,
  realpathSync,
  renameSync,
  rmSync,
  writeSync,
  type BigIntStats,
} from "node:fs";
import path from "node:path";
import { makeFolder } from "../../core/files/make-folder";
import { quietly } from "../../core/files/quietly";
import { isRecord } from "../../core/model/is-record";
import { entryIdentity } from "../entry-identity";

export const syncStateByteLimit = 256 * 1024 * 1024;

const pieceSize = 65_536; // bytes
const noFollow = constants.O_NOFOLLOW ?? 0;
const isWindows = process.platform === "win32";

type StateFileOptions = {
  /** In bytes, up to `syncStateByteLimit`. */
  limit?: number;
};

/** Nothing where the file holds no record. */
export function readSyncState(
  filename: string,
  { limit = syncStateByteLimit }: StateFileOptions = {},
): Record<string, unknown> | undefined {
  checkLimit(limit);
  const file = path.resolve(filename);
  const folder = parentGuard(path.dirname(file));
  const before = privateFile(file);
  if (!before) throw failure("The saved sync-state file disappeared.");
  if (before.size > limit) throw failure("The saved sync state exceeds its safe size limit.");

  const opened = openSync(file, constants.O_RDONLY | noFollow);
  let bytes: Buffer;
  try {
    const status = fstatSync(opened, { bigint: true });
    if (!isPrivate(status) || snapshot(status) !== snapshot(before))
      throw failure("The sync-state file changed while opening.");
    bytes = readUpTo(opened, limit);
    const isSame =
      bytes.length === Number(status.size) &&
      snapshot(fstatSync(opened, { bigint: true })) === snapshot(status) &&
      snapshot(privateFile(file)) === snapshot(before);
    if (!isSame) throw failure("The sync state changed while reading.");
  } finally {
    closeSync(opened);
  }
  parentGuard(path.dirname(file), folder);
  return parsed(bytes);
}

/** Writes a value at once. */
export function writeSyncState(
  filename: string,
  value: unknown,
  options: StateFileOptions = {},
): void {
  let text: string | undefined;
  quietly(() => (text = JSON.stringify(value)));
  if (text === undefined) throw failure("The sync state exceeds its safe size limit.");
  const steps = writingSyncState(filename, [text], options);
  while (!steps.next().done);
}

/**
 * Writes a large state piece by piece: something else may happen between two steps, but no
 * change of the state. Gives the number of bytes. Ended before its last step, it changes nothing.
 */
export function* writingSyncState(
  filename: string,
  pieces: Iterable<string>,
  { limit = syncStateByteLimit }: StateFileOptions = {},
): Generator<void, number> {
  checkLimit(limit);
  const file = path.resolve(filename);
  const directory = path.dirname(file);
  makeFolder(directory);
  const folder = parentGuard(directory);
  const before = privateFile(file);

  const temporary = path.join(directory, `.tamwick-sync-state-${crypto.randomUUID()}.tmp`);
  const staged = openSync(temporary, "wx", 0o600);
  const made = fstatSync(staged, { bigint: true });
  let size = 0;
  let isPublished = false;
  try {
    try {
      if (!isPrivate(made)) throw failure("The sync-state staging file is not private.");
      for (const piece of pieces) {
        const bytes = Buffer.from(piece);
        size += bytes.length;
        if (size > limit) throw failure("The sync state exceeds its safe size limit.");
        for (let written = 0; written < bytes.length;) written += writeSync(staged, bytes, written);
        yield;
      }
      fsyncSync(staged);
      const status = fstatSync(staged, { bigint: true });
      if (!isPrivate(status) || !isOne(status, made) || status.size !== BigInt(size))
        throw failure("The sync-state write was incomplete.");
    } finally {
      closeSync(staged);
    }
    parentGuard(directory, folder);
    const status = lstatSync(temporary, { bigint: true, throwIfNoEntry: false });
    if (
      !isOne(status, made) ||
      status?.size !== BigInt(size) ||
      snapshot(privateFile(file)) !== snapshot(before)
    )
      throw failure("The sync-state destination changed before publication.");
    renameSync(temporary, file);
    isPublished = true;
  } finally {
    if (!isPublished) quietly(() => removeStaged(temporary, made, folder));
  }
  if (!isOne(lstatSync(file, { bigint: true, throwIfNoEntry: false }), made))
    throw failure("The published sync-state identity changed.");
  if (!isWindows) flushFolder(directory, folder);
  return size;
}

/** The folder that holds the state, as it really is; with `expected`, still the same one. */
function parentGuard(directory: string, expected?: BigIntStats): BigIntStats {
  const status = lstatSync(directory, { bigint: true, throwIfNoEntry: false });
  const comparable = (text: string) => (isWindows ? text.toLowerCase() : text);
  if (
    !status?.isDirectory() ||
    comparable(realpathSync.native(directory)) !== comparable(directory) ||
    (expected && !isOne(status, expected))
  )
    throw failure("The sync-state folder changed or is linked.");
  return status;
}

function checkLimit(limit: number) {
  if (!Number.isSafeInteger(limit) || limit < 1 || limit > syncStateByteLimit)
    throw failure("Invalid sync-state size limit.");
}

/** Nothing where no file is. */
function privateFile(file: string): BigIntStats | undefined {
  const status = lstatSync(file, { bigint: true, throwIfNoEntry: false });
  if (status && !isPrivate(status))
    throw failure("The sync-state path is linked or is not a private regular file.");
  return status;
}

/** A second name would let others change the file from elsewhere. */
function isPrivate(status: BigIntStats): boolean {
  return status.isFile() && status.nlink === 1n;
}

function isOne(one: BigIntStats | undefined, other: BigIntStats): boolean {
  return one !== undefined && entryIdentity(one) === entryIdentity(other);
}

function snapshot(status: BigIntStats | undefined): string {
  if (!status) return "none";
  const { size, mtimeNs, ctimeNs, nlink } = status;
  return [entryIdentity(status), size, mtimeNs, ctimeNs, nlink].join(":");
}

/** At most one byte over the limit. */
function readUpTo(file: number, limit: number): Buffer {
  const pieces: Buffer[] = [];
  let size = 0;
  for (;;) {
    const piece = Buffer.allocUnsafe(Math.min(pieceSize, limit + 1 - size));
    const read = readSync(file, piece);
    if (read === 0) return Buffer.concat(pieces, size);
    pieces.push(piece.subarray(0, read));
    size += read;
    if (size > limit) throw failure("The saved sync state exceeds its safe size limit.");
  }
}

function parsed(bytes: Buffer): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

function removeStaged(temporary: string, made: BigIntStats, folder: BigIntStats) {
  parentGuard(path.dirname(temporary), folder);
  if (isOne(lstatSync(temporary, { bigint: true, throwIfNoEntry: false }), made)) rmSync(temporary);
}

function flushFolder(directory: string, expected: BigIntStats) {
  const opened = openSync(directory, constants.O_RDONLY | constants.O_DIRECTORY | noFollow);
  try {
    if (!isOne(fstatSync(opened, { bigint: true }), expected))
      throw failure("The sync-state folder changed before flushing.");
    fsyncSync(opened);
  } finally {
    closeSync(opened);
  }
}

function failure(message: string, cause?: unknown): Error {
  return new Error(`${message} Local files and prior sync receipts are preserved.`, { cause });
}
