// Sync never writes over a file. What stands where another version has to go is put aside:
// what both sides knew goes into the hidden trash of sync, and anything newer stays beside
// it as a conflict copy that everyone sees.

import { randomBytes } from "node:crypto";
import { mkdirSync, renameSync } from "node:fs";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { safePath } from "../../core/files/safe-path";
import { cutText } from "../../core/model/text/cut-text";
import { decoratedWorkspaceName, isWorkspacePath } from "../../core/model/workspace-path";
import { isStill } from "./hashed-file";
import { longestName } from "./name-length";
import type { WorkspaceSync } from "./workspace-sync";

const trashFolder = ".tamwick-trash";

/** Gives the workspace path of the copy. Nothing where no file was. */
export function conflictCopy(client: WorkspaceSync, relative: string): string | undefined {
  client.assertLocalCommit();
  const file = safePath(client.root, relative);
  if (!entryAt(file)) return undefined;
  const copy = conflictName(relative);
  renameSync(file, safePath(client.root, copy));
  client.fingerprints.delete(relative);
  return copy;
}

/**
 * Takes away a file that is as it was when it was last hashed. One that somebody has written
 * to since then is kept as a conflict copy. Gives the absolute path of where it is now.
 */
export function recycle(client: WorkspaceSync, relative: string): string | undefined {
  client.assertLocalCommit();
  const file = safePath(client.root, relative);
  if (!entryAt(file)) return undefined;
  const known = client.fingerprints.get(relative);
  if (!known || !isStill(file, known.stamp)) {
    const copy = conflictCopy(client, relative);
    return copy && path.join(client.root, copy);
  }
  const folder = path.join(client.root, trashFolder);
  const there = entryAt(folder);
  if (there && !there.isDirectory()) throw new Error("Invalid recovery folder");
  if (!there) mkdirSync(folder);
  const place = path.join(folder, trashName(path.basename(file)));
  renameSync(file, place);
  client.fingerprints.delete(relative);
  return place;
}

/** "Report (conflict 2025-03-04T05-06-07-089Z 0a1b2c).docx" */
function conflictName(relative: string): string {
  const end = relative.lastIndexOf("/") + 1;
  const [folder, name] = [relative.slice(0, end), relative.slice(end)];
  const time = new Date().toISOString().replace(/[:.]/g, "-");
  const suffix = ` (conflict ${time} ${randomBytes(3).toString("hex")})`;
  const [stem, extension] = decoratedWorkspaceName(name, "/").split("/") as [string, string];
  let copy = stem + suffix + extension;
  for (let length = stem.length; length > 0 && !fits(folder, copy); length -= 1)
    copy = cutText(stem, length - 1) + suffix + extension;
  return folder + copy;
}

function fits(folder: string, name: string): boolean {
  return isWorkspacePath(folder + name) && Buffer.byteLength(name) <= longestName;
}

/** The end of a name tells what kind of file it is, so a long one loses its beginning. */
function trashName(name: string): string {
  const first = `${Date.now()}-${crypto.randomUUID()}-`;
  const letters = [...name];
  while (Buffer.byteLength(first + letters.join("")) > longestName) letters.shift();
  return first + letters.join("");
}
