// Replaces a large file without holding up the process. The new content is written beside the
// old one first; the step that puts it in place is short, so whoever takes it can look right
// before whether the old file is still the one to be replaced.

import { rmSync } from "node:fs";
import { open } from "node:fs/promises";
import path from "node:path";
import { keepSharedAccess, newTemporaryName, putInPlace } from "./atomic-file";
import { makeFolder } from "./make-folder";

type StagedFile = {
  /** Replaces the old file in a single step. */
  publish(): void;
  discard(): void;
};

export async function stageFile(filename: string, content: Uint8Array): Promise<StagedFile> {
  const folder = path.dirname(filename);
  makeFolder(folder);
  const temporary = path.join(folder, newTemporaryName());
  const discard = () => rmSync(temporary, { force: true });
  const file = await open(temporary, "wx", 0o600);
  try {
    try {
      await file.writeFile(content);
      await file.sync();
      keepSharedAccess(filename, file.fd);
    } finally {
      await file.close();
    }
  } catch (error) {
    discard();
    throw error;
  }
  return { publish: () => putInPlace(temporary, filename), discard };
}
