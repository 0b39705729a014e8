// The rights of a file that is replaced go over to the one that takes its place: whoever
// could read or write the old file can do the same with the new one, and nobody else.
// So do its access list and what else people and programs noted about it. The new file
// is given open: where others may write to its folder, its path may be another file's by now.

import { spawnSync } from "node:child_process";
import { closeSync, fchmodSync, fchownSync, fstatSync } from "node:fs";
import { openEntry } from "./open-folder";
import { quietly } from "./quietly";

const groupRights = 0o070;

export function keepAccess(replaced: string, file: number): void {
  const from = openEntry(replaced);
  try {
    if (fstatSync(from).isFile()) copyAccess(from, file);
  } finally {
    closeSync(from);
  }
}

function copyAccess(from: number, to: number) {
  const { uid, gid, mode } = fstatSync(from);
  const hasAll = process.platform !== "linux" || copyAttributes(from, to);
  const own = fstatSync(to);
  if (own.gid !== gid) quietly(() => fchownSync(to, own.uid, gid));
  // Only an administrator may give files away.
  if (own.uid !== uid) quietly(() => fchownSync(to, uid, gid));

  // Beside an access list, the group's rights are the most that anyone on the list has.
  // Without the list, or for another group, they would open the file to strangers.
  const isSameGroup = fstatSync(to).gid === gid;
  const rights = mode & 0o777 & (hasAll && isSameGroup ? 0o777 : ~groupRights);
  // Some file systems know no permissions.
  if ((fstatSync(to).mode & 0o777) !== rights) quietly(() => fchmodSync(to, rights));
}

/** Node itself knows neither access lists nor extended attributes. */
function copyAttributes(from: number, to: number): boolean {
  const options = ["--attributes-only", "--preserve=mode,ownership,xattr", "--"];
  const files = ["/proc/self/fd/3", "/proc/self/fd/4"];
  const stdio = ["ignore", "ignore", "ignore", from, to] as const;
  return spawnSync("cp", [...options, ...files], { stdio: [...stdio] }).status === 0;
}
