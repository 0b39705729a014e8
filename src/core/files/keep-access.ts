// The rights of a file that is replaced go over to the one that takes its place: whoever
// could read or write the old file can do the same with the new one, and nobody else.
// So do its access list and what else people and programs noted about it.

import { spawnSync } from "node:child_process";
import { chmodSync, chownSync, lstatSync } from "node:fs";
import { quietly } from "./quietly";

const groupRights = 0o070;

export function keepAccess(replaced: string, filename: string): void {
  const { uid, gid, mode } = lstatSync(replaced);
  const hasAll = process.platform !== "linux" || copyAttributes(replaced, filename);
  const own = lstatSync(filename);
  if (own.gid !== gid) quietly(() => chownSync(filename, own.uid, gid));
  // Only an administrator may give files away.
  if (own.uid !== uid) quietly(() => chownSync(filename, uid, gid));

  // Beside an access list, the group's rights are the most that anyone on the list has.
  // Without the list, or for another group, they would open the file to strangers.
  const isSameGroup = lstatSync(filename).gid === gid;
  const rights = mode & 0o777 & (hasAll && isSameGroup ? 0o777 : ~groupRights);
  // Some file systems know no permissions.
  if ((lstatSync(filename).mode & 0o777) !== rights) quietly(() => chmodSync(filename, rights));
}

/** Node itself knows neither access lists nor extended attributes. */
function copyAttributes(from: string, to: string): boolean {
  const options = ["--attributes-only", "--preserve=mode,ownership,xattr", "--"];
  return spawnSync("cp", [...options, from, to], { stdio: "ignore" }).status === 0;
}
