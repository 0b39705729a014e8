// The private folders of the data directory that the journal and the versions lie in.

import { lstatSync, realpathSync } from "node:fs";
import path from "node:path";
import { makeFolder } from "../../core/files/make-folder";

/** A folder below a real one. Levels that are missing are made. */
export function privateHistoryDirectory(base: string, relative = ""): string {
  let folder = path.resolve(base);
  assertRealFolder(folder);
  for (const name of relative.split("/").filter(Boolean)) {
    if (!/^[A-Za-z0-9.-]+$/.test(name) || name === "." || name === "..")
      throw new Error("Invalid private operation folder.");
    folder = path.join(folder, name);
    makeFolder(folder);
    assertRealFolder(folder);
  }
  return folder;
}

function assertRealFolder(folder: string) {
  const status = lstatSync(folder, { throwIfNoEntry: false });
  if (!status?.isDirectory() || realpathSync.native(folder) !== folder)
    throw new Error("Private file-operation storage changed. Your files are preserved.");
}
