// A song or film on this computer: which files are taken, and whether one that was chosen
// earlier is still the same.

import { lstatSync, realpathSync, type Stats } from "node:fs";
import path from "node:path";
import { extensionsOf } from "../../../core/app/shell-file-types";
import { explainedRead } from "../../../core/files/explained";
import type { MediaKind } from "../../../core/model/media";

export type MediaFile = {
  /** Random. Screens know the file by nothing else. */
  id: string;
  kind: MediaKind;
  /** As the user chose it. */
  name: string;
  /** Its real path. */
  filename: string;
  mime: string;
} & Identity;

/** Another file at the same path, or new content, shows in one of these. */
export type Identity = Pick<Stats, "size" | "mtimeMs" | "ino" | "dev">;

const mimeTypes = new Map([
  ["mp3", "audio/mpeg"],
  ["m4a", "audio/mp4"],
  ["aac", "audio/aac"],
  ["ogg", "audio/ogg"],
  ["opus", "audio/ogg"],
  ["wav", "audio/wav"],
  ["flac", "audio/flac"],
  ["mp4", "video/mp4"],
  ["m4v", "video/mp4"],
  ["webm", "video/webm"],
  ["ogv", "video/ogg"],
  ["mov", "video/quicktime"],
]);

export const isMediaKind = (kind: unknown): kind is MediaKind =>
  kind === "music" || kind === "video";

export function assertKind(kind: unknown) {
  if (!isMediaKind(kind)) throw new Error("Choose Music or Video.");
}

/** Nothing for files that this kind's player doesn't take. */
export function mimeTypeOf(kind: MediaKind, filename: string): string | undefined {
  const extension = path.extname(filename).slice(1).toLowerCase();
  return extensionsOf(kind).includes(extension) ? mimeTypes.get(extension) : undefined;
}

export function chosenFile(kind: MediaKind, chosen: unknown): MediaFile {
  if (typeof chosen !== "string" || !path.isAbsolute(chosen))
    throw new Error("Choose a local file.");
  const mime = mimeTypeOf(kind, chosen);
  if (!mime) throw new Error("This file type is not supported by this player.");
  const name = path.basename(chosen);
  try {
    const found = lstatSync(chosen);
    if (!isPlayable(found)) throw new Error("Choose a nonempty regular media file.");
    const filename = realpathSync(chosen);
    return { id: crypto.randomUUID(), kind, name, filename, mime, ...identityOf(found) };
  } catch (error) {
    throw explainedRead(error, name);
  }
}

/** A link is not followed, so it is no file. */
export function isPlayable(found: Stats): boolean {
  return found.isFile() && found.size > 0 && Number.isSafeInteger(found.size);
}

function identityOf({ size, mtimeMs, ino, dev }: Identity): Identity {
  return { size, mtimeMs, ino, dev };
}

export function hasSameContent(one: Identity, other: Identity): boolean {
  return one.size === other.size && one.mtimeMs === other.mtimeMs;
}
