import { realpathSync } from "node:fs";
import path from "node:path";
import type { DocumentSession } from "../../core/model/document-session";

export type OpenFiles = ReadonlyMap<string, Pick<DocumentSession, "path">>;

/** Refuses to take a file away from under an open tab. The places are real paths. */
export function assertClosed(sessions: OpenFiles, places: readonly string[]): void {
  for (const { path: file } of sessions.values()) {
    if (!file) continue;
    const open = comparable(realPath(file));
    const isAffected = places
      .map(comparable)
      .some((place) => open === place || open.startsWith(place + path.sep));
    if (isAffected)
      throw new Error(
        "Close the affected document tabs before moving or removing this file or folder.",
      );
  }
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
