// Replaces a file in a single step. Whatever happens on the way, the old file stands
// there or the new one, whole.

import { fstatSync, readdirSync, renameSync, rmSync } from "node:fs";
import path from "node:path";
import { entryAt } from "./entry-at";
import { keepAccess } from "./keep-access";
import { makeFolder } from "./make-folder";
import { openFolder } from "./open-folder";
import { quietly } from "./quietly";
import { writeNewFile, type FileContent } from "./write-new-file";

const temporaryName = /^\.tamwick-[0-9a-f-]{36}\.tmp$/;

export function atomicFile(filename: string, content: FileContent): void {
  makeFolder(path.dirname(filename));
  const folder = openFolder(path.dirname(filename));
  try {
    const target = folder.at(path.basename(filename));
    const temporary = folder.at(newTemporaryName());
    writeNewFile(temporary, content, (file) => keepSharedAccess(target, file));
    putInPlace(temporary, target);
  } finally {
    folder.close();
  }
}

export function newTemporaryName(): string {
  return `.tamwick-${crypto.randomUUID()}.tmp`;
}

/** Replaces a file by a new one beside it, which is gone when this fails. */
export function putInPlace(temporary: string, filename: string): void {
  try {
    renameSync(temporary, filename);
  } catch (error) {
    quietly(() => rmSync(temporary, { force: true }));
    throw error;
  }
}

/** Where nobody else has a right to the replaced file, the new private one may stay as it is. */
export function keepSharedAccess(replaced: string, file: number): void {
  const standing = entryAt(replaced);
  if (!standing?.isFile()) return;
  const isPrivate = standing.uid === fstatSync(file).uid && (standing.mode & 0o077) === 0;
  if (!isPrivate) keepAccess(replaced, file);
}

/**
 * Removes what writes left behind when the application was killed in the middle
 * of them. Only for folders that no other process writes to.
 */
export function removeUnfinishedFiles(folder: string): void {
  for (const name of readdirSync(folder))
    if (temporaryName.test(name)) rmSync(path.join(folder, name), { force: true });
}
