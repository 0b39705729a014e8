// A copy or an export never overwrites a file that it was made from, under
// whatever name, link or letter case that file is reached.

import { realpathSync, statSync, type BigIntStats } from "node:fs";
import path from "node:path";
import { hasSameId } from "./is-one-file";

const mostSources = 8;
/** The most that a copy may come from. A version of it then still has room for its own. */
export const mostOriginals = mostSources - 1;
const longestPath = 32_767; // in UTF-16 units, the most that Windows knows

/** Checks a list of original files and gives a copy of it that can't change any more. */
export function snapshotCopySources(paths: readonly string[] = []): readonly string[] {
  if (!Array.isArray(paths) || paths.length > mostSources || !paths.every(isOriginalPath))
    throw new Error("The original file paths could not be verified. No copy was written.");
  return Object.freeze([...paths]);
}

/** Whether a value from outside can name an original file. */
export function isOriginalPath(value: unknown): value is string {
  return isAbsolutePath(value) && value.length <= longestPath;
}

/** Throws when the target is one of the originals. Originals that are gone don't count. */
export function assertCopyDestination(
  target: string,
  originals: readonly (string | undefined)[],
): void {
  if (!isAbsolutePath(target)) throw new Error("Choose an absolute copy destination.");
  for (const original of originals) {
    if (!original) continue;
    if (!isAbsolutePath(original))
      throw new Error("The original file path could not be verified. Your draft is preserved.");
    if (pathKey(target) === pathKey(original) || isSameBehindLinks(target, original))
      throw new Error("Choose a separate copy to keep the original file unchanged.");
  }
}

function isAbsolutePath(value: unknown): value is string {
  return typeof value === "string" && path.isAbsolute(value) && !value.includes("\0");
}

/** Windows doesn't tell letter cases apart. */
function pathKey(name: string): string {
  return process.platform === "win32"
    ? path.toNamespacedPath(path.resolve(name)).toLowerCase()
    : path.resolve(name);
}

function isSameBehindLinks(target: string, original: string): boolean {
  const one = fileBehind(target);
  const other = one && fileBehind(original);
  if (!one || !other) return false;
  if (pathKey(one.realPath) === pathKey(other.realPath)) return true;
  return one.status.isFile() && other.status.isFile() && hasSameId(one.status, other.status);
}

function fileBehind(name: string): { status: BigIntStats; realPath: string } | undefined {
  try {
    return { status: statSync(name, { bigint: true }), realPath: realpathSync.native(name) };
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ENOENT" || code === "ENOTDIR") return undefined;
    throw new Error(
      "The copy destination could not be checked against its original. Your draft is preserved.",
      { cause: error },
    );
  }
}
