// The rights of a file that is replaced go over to the one that takes its place:
// whoever could read or write the old file can do the same with the new one.

import { chmodSync, chownSync, type Stats } from "node:fs";
import { entryAt } from "./entry-at";
import { quietly } from "./quietly";

export function keepAccess({ uid, gid, mode }: Stats, filename: string): void {
  const own = entryAt(filename)!;
  if (own.gid !== gid) quietly(() => chownSync(filename, own.uid, gid));
  // Only an administrator may give files away.
  if (own.uid !== uid) quietly(() => chownSync(filename, uid, gid));
  // Some file systems know no permissions.
  if (own.mode !== mode) quietly(() => chmodSync(filename, mode & 0o777));
}
