// Replaces a file in a single step. Whatever happens on the way, the old file stands
// there or the new one, whole.

import { readdirSync, renameSync, rmSync, type Stats } from "node:fs";
import path from "node:path";
import { entryAt } from "./entry-at";
import { keepAccess } from "./keep-access";
import { makeFolder } from "./make-folder";
import { writeNewFile, type FileContent } from "./write-new-file";

const temporaryName = /^\.tamwick-[0-9a-f-]{36}\.tmp$/;

export function atomicFile(filename: string, content: FileContent): void {
  const folder = path.dirname(filename);
  makeFolder(folder);
  const temporary = temporaryFileIn(folder);
  writeNewFile(temporary, content);
  putInPlace(temporary, filename);
}

export function temporaryFileIn(folder: string): string {
  return path.join(folder, `.tamwick-${crypto.randomUUID()}.tmp`);
}

/** Replaces a file by a new private one beside it, which is gone when this fails. */
export function putInPlace(temporary: string, filename: string): void {
  try {
    const replaced = entryAt(filename);
    if (replaced?.isFile() && !isPrivateLike(replaced, entryAt(temporary)!))
      keepAccess(filename, temporary);
    renameSync(temporary, filename);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

/** Nobody else has a right to the replaced file, so the new one may stay as it was made. */
function isPrivateLike(replaced: Stats, written: Stats): boolean {
  return replaced.uid === written.uid && (replaced.mode & 0o077) === 0;
}

/**
 * Removes what writes left behind when the application was killed in the middle
 * of them. Only for folders that no other process writes to.
 */
export function removeUnfinishedFiles(folder: string): void {
  for (const name of readdirSync(folder))
    if (temporaryName.test(name)) rmSync(path.join(folder, name), { force: true });
}
