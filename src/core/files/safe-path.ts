// The one way from a workspace path to a file. Workspace paths come from pages,
// from the server and from stored state: names joined by "/", relative to the
// workspace folder. What this gives lies inside that folder, can exist on every
// system, is reached through no link, and is none of the application's own files.
// The answer holds for the moment of the call.

import { lstatSync, realpathSync } from "node:fs";
import path from "node:path";
import { isWellFormed } from "../model/text/unicode";
import { isWorkspacePath } from "../model/workspace-path";
import { entryAt } from "./entry-at";

export function safePath(root: string, relative: string): string {
  if (!isWellFormed(relative)) throw new Error("Unsafe or unsupported file name: invalid Unicode.");
  const folder = path.resolve(root);
  if (!lstatSync(folder).isDirectory() || realpathSync.native(folder) !== folder)
    throw new Error("Sync folder is unavailable or changed");
  if (!isWorkspacePath(relative)) throw new Error(`Unsafe or unsupported file name: ${relative}`);

  const full = path.join(folder, relative);
  if (!full.startsWith(folder.endsWith(path.sep) ? folder : folder + path.sep))
    throw new Error("Path escaped sync folder");
  if (passesLink(folder, full))
    throw new Error(`Sync does not follow links or junctions: ${relative}`);
  return full;
}

/** Whether anything on the way down from the root, the end included, is a link. */
export function passesLink(root: string, full: string): boolean {
  for (let place = full; place !== root; place = path.dirname(place))
    if (entryAt(place)?.isSymbolicLink()) return true;
  return false;
}
