// Photos on this computer: the Photos folder of the workspace, and single files that the user
// opens from elsewhere. They need no server and belong to no account.

import { readdir } from "node:fs/promises";
import path from "node:path";
import { setImmediate as othersTurn } from "node:timers/promises";
import { entryAt } from "../../core/files/entry-at";
import { explained } from "../../core/files/explained";
import { makeFolder } from "../../core/files/make-folder";
import { readRegularFile, type FileStamp } from "../../core/files/read-regular-file";
import { sha256 } from "../../core/files/sha256";
import { userLanguage } from "../../core/model/user-language";
import { takeTurns } from "../../workspace/turns";
import { safeDownloadName } from "./download-name";
import { createNumberedCopy } from "./exclusive-copy";
import { largestFile, photoHeader } from "./photo-header";

const mostRows = 100; // on a page
const mostImported = 100; // files at once
const mostImportedBytes = 100 * 1024 * 1024;
const mostImportedPixels = 128_000_000;

/** A file as it was when it was listed or picked. */
export type LocalItem = { filename: string; name: string } & FileStamp;

type LocalPage = { items: LocalItem[]; more: boolean };

export function photosFolder(workspace: string): string {
  const folder = path.join(workspace, "Photos");
  if (!entryAt(folder)) {
    try {
      makeFolder(folder, 0o777);
    } catch (error) {
      throw explained(error, "Your files are unchanged.");
    }
  }
  if (!entryAt(folder)?.isDirectory()) throw new Error("Choose a regular local Photos folder.");
  return folder;
}

/** A folder may hold ten thousand photos, and the window is answered all the while. */
export async function listPhotos(folder: string, offset: number): Promise<LocalPage> {
  const entries = await readdir(folder, { withFileTypes: true });
  const names = entries
    .filter((entry) => entry.isFile() && /\.(?:png|jpe?g)$/i.test(entry.name))
    .map(({ name }) => name)
    .sort(byName.compare);
  const items: LocalItem[] = [];
  let passed = 0;
  const yourTurn = takeTurns();
  for (const name of names) {
    await yourTurn();
    const item = localItem(path.join(folder, name));
    if (!item) continue;
    if (passed < offset) passed += 1;
    else if (items.length === mostRows) return { items, more: true };
    else items.push(item);
  }
  return { items, more: false };
}

const byName = new Intl.Collator(userLanguage, { numeric: true });

/** Nothing for links, folders and what is too large to be shown. */
export function localItem(filename: string): LocalItem | undefined {
  const found = entryAt(filename);
  if (!found?.isFile() || found.size > largestFile) return undefined;
  const { size, mtimeMs, ctimeMs, ino, dev } = found;
  return { filename, name: path.basename(filename), size, mtimeMs, ctimeMs, ino, dev };
}

/**
 * Another one once the file has changed. Programs that turn a photo often change a single byte of
 * it, and leave the date at which it was taken.
 */
export function localKey({ filename, size, mtimeMs, ctimeMs }: LocalItem): string {
  return `local:${sha256([filename, size, mtimeMs, ctimeMs].join(":"))}`;
}

export function readLocal(item: LocalItem): Uint8Array {
  return readRegularFile(item.filename, { maxBytes: largestFile, expected: item });
}

/** Copies photos into the folder, once all of them have proved to be photos. */
export async function importPhotos(
  folder: string,
  files: string[],
  validatePhoto: (bytes: Uint8Array) => Promise<unknown>,
): Promise<void> {
  if (!Array.isArray(files) || files.length > mostImported)
    throw new Error(`Choose up to ${mostImported} photos.`);
  const copies: { name: string; bytes: Uint8Array }[] = [];
  const total = { bytes: 0, pixels: 0 };
  for (const file of files) {
    const item = localItem(file);
    if (!item) throw new Error("Choose regular PNG or JPEG files up to 20 MiB each.");
    total.bytes += item.size;
    if (total.bytes > mostImportedBytes)
      throw new Error("Import up to 100 MiB of photos at a time.");
    const bytes = readLocal(item);
    await othersTurn(); // with 20 MiB, each of these steps takes its time
    const { width, height, mime } = photoHeader(bytes);
    total.pixels += width * height;
    if (total.pixels > mostImportedPixels)
      throw new Error(
        "Import photos totaling up to 128 megapixels at a time. Your originals are unchanged.",
      );
    await validatePhoto(bytes);
    const extension = mime === "image/png" ? "png" : "jpg";
    copies.push({ name: `${safeDownloadName(path.parse(file).name)}.${extension}`, bytes });
  }
  try {
    for (const { name, bytes } of copies) await createNumberedCopy(folder, name, bytes);
  } catch (error) {
    throw explained(error, "Your originals are unchanged.");
  }
}
