// Which names files and folders of the workspace may have. A workspace path is names
// joined by "/", relative to the workspace folder. A path that passes here can exist
// on every system, stays below that folder, and is none of the application's own
// files. Whether something stands there, or a link on the way, only the disk knows.

import { isWellFormed } from "./text/unicode";

export const longestPath = 900; // in UTF-16 units, like the next
const longestName = 200;

const refusedCharacters = /[\\<>:"|?*\u0000-\u001f]/;
const deviceName = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i;

const libraryFolders: ReadonlySet<string> = new Set([
  "documents",
  "spreadsheets",
  "tasks",
  "templates",
  "photos",
  "music",
  "video",
  "videos",
  "downloads",
]);

/** Whether a folder at this path is one of the workspace's own. They stand at its top and stay there. */
export function isLibraryFolder(path: string): boolean {
  return libraryFolders.has(path.toLowerCase());
}

export function isWorkspacePath(value: unknown): value is string {
  return (
    isWellFormed(value) && value.length <= longestPath && value.split("/").every(isWorkspaceName)
  );
}

/** The application's own files and folders inside the workspace, which nobody lists or names. */
export function isReservedName(name: string): boolean {
  const lower = name.toLowerCase();
  return lower.startsWith(".tamwick-") || lower === "zezavav.ini";
}

/**
 * What other Office programs lay beside a file while it is open there, such as ".~lock.a.odt#" and
 * "~$a.docx". Nobody has made it, nobody is to see it, and it says nothing on another computer.
 */
export function isLockFile(path: string): boolean {
  const name = path.slice(path.lastIndexOf("/") + 1);
  return name.startsWith("~$") || (name.startsWith(".~lock.") && name.endsWith("#"));
}

/** Puts a suffix before the extension. Folders, and names that only begin with a dot, have none. */
export function decoratedWorkspaceName(name: string, suffix: string, directory = false): string {
  const dot = name.lastIndexOf(".");
  return directory || dot < 1 ? name + suffix : name.slice(0, dot) + suffix + name.slice(dot);
}

/** One name of a path. */
export function isWorkspaceName(name: string): boolean {
  return (
    name !== "" &&
    name.length <= longestName &&
    !refusedCharacters.test(name) &&
    !/[. ]$/.test(name) &&
    !deviceName.test(name) &&
    !isReservedName(name)
  );
}
