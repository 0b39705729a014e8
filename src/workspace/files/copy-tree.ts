// Copies a file or folder into a place where nothing stands yet. Copies are private, and
// nothing of a source that changes meanwhile is taken for whole.

import { constants, mkdirSync, type BigIntStats } from "node:fs";
import { open } from "node:fs/promises";
import path from "node:path";
import { explainedRead } from "../../core/files/explained";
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
};

export async function copyTree(
  { top, entries }: EntryTree,
  target: string,
  { check, onBegin }: CopyOptions,
): Promise<void> {
  const chunk = Buffer.allocUnsafeSlow(chunkSize);
  for (const entry of entries) {
    await check();
    const created = entry.below === "" ? onBegin : async () => {};
    if (entry.directory) {
      mkdirSync(target + entry.below, { mode: 0o700 });
      await created();
    } else await copyFile(top, target, entry, { check, created, chunk });
  }
  for (const { below, directory } of entries) if (directory) syncFolder(target + below);
}

type FileCopyOptions = { check: Check; created: () => Promise<void>; chunk: Buffer };

async function copyFile(
  top: string,
  target: string,
  { below, stamp }: TreeEntry,
  { check, created, chunk }: FileCopyOptions,
): Promise<void> {
  const from = await open(top + below, readFlags).catch((error: unknown) => {
    throw explainedRead(error, path.basename(top + below));
  });
  try {
    const opened = await from.stat({ bigint: true });
    assertUnchanged(opened, stamp);
    const to = await open(target + below, "wx", 0o600);
    try {
      await created();
      let copied = 0n;
      for (;;) {
        await check();
        const { bytesRead } = await from.read(chunk, 0, chunk.length, null);
        if (bytesRead === 0) break;
        for (let written = 0; written < bytesRead;) {
          const { bytesWritten } = await to.write(chunk, written, bytesRead - written, null);
          if (bytesWritten === 0)
            throw new Error("The local copy could not be written completely.");
          written += bytesWritten;
        }
        copied += BigInt(bytesRead);
      }
      if (copied !== opened.size) throw sourceChanged();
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
