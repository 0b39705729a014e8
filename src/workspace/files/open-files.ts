import { realpathSync } from "node:fs";
import path from "node:path";
import type { DocumentSession } from "../../core/model/document-session";

export type OpenFiles = ReadonlyMap<string, Pick<DocumentSession, "path">>;

/** Refuses to take a file away from under an open tab. */
export function closedSelection(sessions: OpenFiles, places: readonly string[]): void {
  if (isOpen(sessions, places))
    throw new Error(
      "Close the affected document tabs before moving or removing this file or folder.",
    );
}

/** Whether a tab shows one of these files, or something in one of these folders. All are real paths. */
export function isOpen(sessions: OpenFiles, places: readonly string[]): boolean {
  return [...sessions.values()].some(({ path: file }) => {
    if (!file) return false;
    const open = comparable(realPath(file));
    return places
      .map(comparable)
      .some((place) => open === place || open.startsWith(place + path.sep));
  });
}

/** Windows doesn't tell letter cases apart. */
function comparable(file: string): string {
  return process.platform === "win32" ? file.toLowerCase() : file;
}

/** A file can be opened by way of a link, and be gone by now. */
function realPath(file: string): string {
  try {
    return realpathSync.native(file);
  } catch {
    const folder = path.dirname(file);
    return folder === file ? file : path.join(realPath(folder), path.basename(file));
  }
}
