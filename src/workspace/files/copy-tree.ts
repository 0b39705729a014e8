// Copies a file or folder into a place where nothing stands yet. Copies are private, and
// nothing of a source that changes meanwhile is taken for whole. Each new folder is entered from
// the one around it, so that nobody who puts a link in its place can lead the files elsewhere.

import { createHash } from "node:crypto";
import { constants, type BigIntStats } from "node:fs";
import { open } from "node:fs/promises";
import path from "node:path";
import { assertRoom } from "../../core/files/assert-room";
import { explainedRead } from "../../core/files/explained";
import { makeOwnFolder, type OpenFolder } from "../../core/files/open-folder";
import { syncFolder } from "../../core/files/sync-folder";
import type { Check } from "../../core/services/workspace";
import { entryStamp } from "../entry-identity";
import type { EntryTree, TreeEntry } from "./entry-tree";

const chunkSize = 256 * 1024; // bytes

// A pipe that took the file's place would hold up an open that isn't told to return at once.
const readFlags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

type CopyOptions = {
  check: Check;
  /** Called as soon as the top entry of the copy exists, before it has any content. */
  onBegin: () => Promise<void>;
  /** The SHA-256 that a single file must have. */
  hash?: string | undefined;
};

export async function copyTree(
  { top, entries, size }: EntryTree,
  target: string,
  { check, onBegin, hash }: CopyOptions,
): Promise<void> {
  assertRoom(path.dirname(target), size);
  const chunk = Buffer.allocUnsafeSlow(chunkSize);
  /** The new folders around the next entry. */
  const around: { below: string; folder: OpenFolder }[] = [];
  const leaveUntil = (isAround: (folder: string) => boolean) => {
    for (let last = around.at(-1); last && !isAround(last.below); last = around.at(-1)) {
      syncFolder(last.folder.at("."));
      last.folder.close();
      around.pop();
    }
  };
  try {
    for (const entry of entries) {
      const { below, directory } = entry;
      await check();
      leaveUntil((folder) => below.startsWith(`${folder}/`));
      const place = around.at(-1)?.folder.at(path.posix.basename(below)) ?? target;
      const created = below === "" ? onBegin : async () => {};
      if (directory) {
        around.push({ below, folder: makeOwnFolder(place) });
        await created();
      } else await copyFile(top, place, entry, { check, created, chunk, hash });
    }
    leaveUntil(() => false);
  } finally {
    for (const { folder } of around) folder.close();
  }
}

type FileCopyOptions = Pick<CopyOptions, "check" | "hash"> & {
  created: () => Promise<void>;
  chunk: Buffer;
};

async function copyFile(
  top: string,
  target: string,
  { below, stamp }: TreeEntry,
  { check, created, chunk, hash }: FileCopyOptions,
): Promise<void> {
  const from = await open(top + below, readFlags).catch((error: unknown) => {
    throw explainedRead(error, path.basename(top + below));
  });
  try {
    const opened = await from.stat({ bigint: true });
    assertUnchanged(opened, stamp);
    const to = await open(target, "wx", 0o600);
    try {
      await created();
      let copied = 0n;
      const digest = hash === undefined ? undefined : createHash("sha256");
      for (;;) {
        await check();
        const { bytesRead } = await from.read(chunk, 0, chunk.length, null);
        if (bytesRead === 0) break;
        digest?.update(chunk.subarray(0, bytesRead));
        for (let written = 0; written < bytesRead;) {
          const { bytesWritten } = await to.write(chunk, written, bytesRead - written, null);
          if (bytesWritten === 0)
            throw new Error("The local copy could not be written completely.");
          written += bytesWritten;
        }
        copied += BigInt(bytesRead);
      }
      if (copied !== opened.size) throw sourceChanged();
      if (digest && digest.digest("hex") !== hash)
        throw new Error("This earlier version changed. The current file is unchanged.");
      assertUnchanged(await from.stat({ bigint: true }), stamp);
      await to.sync();
    } finally {
      await to.close();
    }
  } finally {
    await from.close();
  }
}

function assertUnchanged(status: BigIntStats, stamp: string) {
  if (!status.isFile() || entryStamp(status) !== stamp) throw sourceChanged();
}

function sourceChanged() {
  return new Error("The source changed while copying. The original file is preserved.");
}
