// Paths of synchronised folders. They also exist on the server, which takes fewer
// levels than the workspace does.

import { isWorkspacePath } from "../core/model/workspace-path";

const mostLevels = 40;

export function isFolderPath(value: unknown): value is string {
  return isWorkspacePath(value) && value.split("/").length <= mostLevels;
}

/** Gives back the path itself. */
export function folderPath(value: unknown): string {
  if (!isFolderPath(value))
    throw new Error(`${String(value)}: Invalid sync folder path; local folders are preserved.`);
  return value;
}
