import { lstatSync, type BigIntStats } from "node:fs";

/** Whether two paths are names of one file: a change through one shows under the other. */
export function isOneFile(one: string, other: string): boolean {
  const first = lstatSync(one, { bigint: true, throwIfNoEntry: false });
  const second = lstatSync(other, { bigint: true, throwIfNoEntry: false });
  return first !== undefined && second !== undefined && hasSameId(first, second);
}

/** Ids need their full 64 bits: on Windows neighbours look alike in a plain number. */
export function hasSameId(one: BigIntStats, other: BigIntStats): boolean {
  // Some file systems have no file ids and give 0 for every file.
  return one.ino !== 0n && one.ino === other.ino && one.dev === other.dev;
}
