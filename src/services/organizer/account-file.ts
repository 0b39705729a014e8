// The file of one account. The local account's lies in the workspace, where sync or the user may
// replace it at any time: nothing is written over what nobody here has read.

import { readdirSync } from "node:fs";
import path from "node:path";
import { setImmediate as othersTurn } from "node:timers/promises";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { isSameFile, readRegularFile, type FileStamp } from "../../core/files/read-regular-file";
import { stageFile } from "../../core/files/stage-file";
import { cacheOf } from "./cache-text";
import { emptyCache, type OrganizerCache } from "./organizer-cache";

const largestFile = 32 * 1024 * 1024; // bytes

export type LoadedAccount = {
  readonly key: string;
  readonly file: string;
  cache: OrganizerCache;
  /** The file as it was last read or written; nothing while there is none. */
  stamp: FileStamp | undefined;
};

export type AccountPlace = Pick<LoadedAccount, "key" | "file">;

export async function readAccount(
  { key, file }: AccountPlace,
  unseal: (bytes: Uint8Array) => Promise<string>,
): Promise<LoadedAccount> {
  const stamp = entryAt(file);
  if (!stamp) return { key, file, cache: emptyCache, stamp };
  if (!stamp.isFile() || stamp.size > largestFile)
    throw new Error("The organizer cache is invalid. Your files are preserved.");
  const bytes = readRegularFile(file, { maxBytes: largestFile, expected: stamp });
  const text = key === "local" ? bytes.toString() : await unseal(bytes);
  await othersTurn(); // each step may take its time with a full cache
  return { key, file, cache: await cacheOf(text), stamp };
}

/** Answers false, with nothing written, when the file or the account is another one by now. */
export async function replaceFile(
  account: LoadedAccount,
  bytes: Uint8Array,
  isCurrent = () => true,
): Promise<boolean> {
  try {
    const staged = await stageFile(account.file, bytes);
    try {
      if (!isCurrent() || !isUntouched(account)) return false;
      staged.publish();
      return true;
    } finally {
      staged.discard();
    }
  } catch (error) {
    throw explained(error, "Your earlier data is still there.");
  }
}

/** Whether no other file has taken the place of the one last read or written. */
export function isUntouched({ key, file, stamp }: LoadedAccount): boolean {
  if (key !== "local") return true;
  const found = entryAt(file);
  return !found || (stamp !== undefined && isSameFile(found, stamp));
}

export function isGone({ key, file, stamp }: LoadedAccount): boolean {
  return key === "local" && stamp !== undefined && !entryAt(file);
}

/** What sync put aside because another computer's file came in its place. */
export function conflictCopiesOf({ key, file }: AccountPlace): AccountPlace[] {
  const folder = path.dirname(file);
  const { name, ext } = path.parse(file);
  if (key !== "local" || !entryAt(folder)?.isDirectory()) return [];
  return readdirSync(folder)
    .filter((other) => other.startsWith(`${name} (conflict `) && other.endsWith(`)${ext}`))
    .map((other) => ({ key, file: path.join(folder, other) }));
}
