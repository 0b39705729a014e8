// A folder that is opened once, so that all steps of a write reach the same one. Where other
// users may write to the folder around it, its path can lead somewhere else from one step to
// the next: to a folder that only this user may change, for example.

import { closeSync, constants, lstatSync, mkdirSync, openSync } from "node:fs";
import path from "node:path";

export type OpenFolder = {
  /** The path of an entry in this very folder, whatever stands at the folder's own path by now. */
  at(name: string): string;
  close(): void;
};

// Node has no name for it. It also opens what this user may not read.
const withoutReading = 0o10000000;

export function openFolder(folder: string): OpenFolder {
  return process.platform === "linux"
    ? opened(folder, constants.O_DIRECTORY | withoutReading)
    : { at: (name) => path.join(folder, name), close() {} };
}

/** The same for a folder that we have made: a link in its place is none. */
export function openOwnFolder(folder: string): OpenFolder {
  if (process.platform === "linux")
    return opened(folder, constants.O_DIRECTORY | constants.O_NOFOLLOW | withoutReading);
  if (lstatSync(folder).isDirectory()) return openFolder(folder);
  throw Object.assign(new Error("This is no folder."), { code: "ENOTDIR" });
}

/** A new folder, which nobody else may look into. */
export function makeOwnFolder(folder: string): OpenFolder {
  mkdirSync(folder, { mode: 0o700 });
  return openOwnFolder(folder);
}

function opened(folder: string, flags: number): OpenFolder {
  const number = openSync(folder, flags);
  return {
    at: (name) => `/proc/self/fd/${number}/${name}`,
    close: () => closeSync(number),
  };
}

/** Opens what stands at a path, but neither reads it nor follows a link. */
export function openEntry(filename: string): number {
  return openSync(
    filename,
    process.platform === "linux" ? constants.O_NOFOLLOW | withoutReading : constants.O_RDONLY,
  );
}
