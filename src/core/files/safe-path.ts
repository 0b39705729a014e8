// The one way from a workspace path to a file. Workspace paths come from pages,
// from the server and from stored state: names joined by "/", relative to the
// workspace folder. What this gives lies inside that folder, can exist on every
// system, is reached through no link, and is none of the application's own files.
// The answer holds for the moment of the call.

import { lstatSync, realpathSync } from "node:fs";
import path from "node:path";
import { entryAt } from "./entry-at";

const longestPath = 900; // in UTF-16 units, like the next
const longestName = 200;

const halfPair = /\p{Surrogate}/u;
const refusedCharacters = /[\\<>:"|?*\u0000-\u001f]/;
const deviceName = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i;

/** The application's own files and folders inside the workspace, which nobody lists or names. */
export function isReservedName(name: string): boolean {
  const lower = name.toLowerCase();
  return lower.startsWith(".tamwick-") || lower === "zezavav.ini";
}

export function safePath(root: string, relative: string): string {
  if (typeof relative !== "string" || halfPair.test(relative))
    throw new Error("Unsafe or unsupported file name: invalid Unicode.");
  const folder = path.resolve(root);
  if (!lstatSync(folder).isDirectory() || realpathSync.native(folder) !== folder)
    throw new Error("Sync folder is unavailable or changed");
  const names = relative.split("/");
  if (relative.length > longestPath || !names.every(isSafeName))
    throw new Error(`Unsafe or unsupported file name: ${relative}`);

  const full = path.join(folder, ...names);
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

function isSafeName(name: string): boolean {
  return (
    name !== "" &&
    name.length <= longestName &&
    !refusedCharacters.test(name) &&
    !/[. ]$/.test(name) &&
    !deviceName.test(name) &&
    !isReservedName(name)
  );
}
