// Writes a copy that appears under its name all at once, whole, and never in place of another
// file, whoever else writes into the folder meanwhile.

import { link, open, readdir, rm } from "node:fs/promises";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { syncFolder } from "../../core/files/sync-folder";

const mostNumbers = 1_000;
const refusedLinks = new Set(["EPERM", "ENOTSUP", "EOPNOTSUPP", "ENOSYS"]);

/** The second copy of a name gets " (2)". */
export async function createNumberedCopy(
  folder: string,
  name: string,
  bytes: Uint8Array,
): Promise<void> {
  if (!name || path.basename(name) !== name || /[<>:"/\\|?*\0-\x1f]|[. ]$/.test(name))
    throw new Error("Choose a valid copy filename.");
  if (!entryAt(folder)?.isDirectory()) throw new Error("Choose a regular local folder.");
  const temporary = path.join(folder, `.tamwick-import-${crypto.randomUUID()}.tmp`);
  try {
    await writePrivate(temporary, bytes);
    await publish(temporary, { folder, ...path.parse(name) });
    syncFolder(folder);
  } finally {
    await rm(temporary, { force: true });
  }
}

async function writePrivate(filename: string, bytes: Uint8Array): Promise<void> {
  const file = await open(filename, "wx", 0o600);
  try {
    await file.writeFile(bytes);
    await file.sync();
  } finally {
    await file.close();
  }
}

type Place = Pick<path.ParsedPath, "name" | "ext"> & { folder: string };

/**
 * A link, unlike a renamed file, replaces nothing. Where cameras write IMG_1.JPG, IMG_1.jpg is
 * taken, too: no other computer could have both.
 */
async function publish(temporary: string, { folder, name, ext }: Place): Promise<void> {
  const taken = new Set((await readdir(folder)).map((other) => other.toLowerCase()));
  for (let number = 1; number <= mostNumbers; number += 1) {
    const numbered = number === 1 ? name + ext : `${name} (${number})${ext}`;
    if (taken.has(numbered.toLowerCase())) continue;
    try {
      await link(temporary, path.join(folder, numbered));
      return;
    } catch (error) {
      const { code = "" } = error as NodeJS.ErrnoException;
      if (refusedLinks.has(code))
        throw new Error(
          "This folder cannot safely create a complete photo copy. Your originals are unchanged.",
          { cause: error },
        );
      if (code !== "EEXIST") throw error;
    }
  }
  throw new Error("Choose fewer duplicate photo names.");
}
