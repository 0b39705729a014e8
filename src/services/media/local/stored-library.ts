// The queues and playlists of this computer on its disk. They are taken whole or not at all:
// a file with anything wrong in it is set aside, where nothing writes over it.

import { randomBytes } from "node:crypto";
import { renameSync } from "node:fs";
import path from "node:path";
import { atomicFile } from "../../../core/files/atomic-file";
import { entryAt } from "../../../core/files/entry-at";
import { readRegularFile } from "../../../core/files/read-regular-file";
import type { MediaKind } from "../../../core/model/media";
import { isMediaKind, mimeTypeOf, type MediaFile } from "./media-file";

export type SavedPlaylist = { id: string; kind: MediaKind; name: string; items: MediaFile[] };

export type StoredLibrary = {
  /** Of both kinds. */
  queue: MediaFile[];
  playlists: SavedPlaylist[];
};

const largestFile = 6 * 1024 * 1024; // bytes, as the next
/** The rest is room for the queue, so that full playlists keep no song from being opened. */
const largestWithNewPlaylist = 5 * 1024 * 1024;

export const mostQueued = 1_000;
export const mostPlaylists = 100;
export const longestPlaylistName = 80; // in UTF-16 units, as the next
const longestName = 300;

const libraryName = "media-library.json";

type FoundLibrary = StoredLibrary & {
  /** Where it is written. Nowhere, when that would write over what can't be read. */
  storage?: string;
  /** For the user. Empty when all is well. */
  warning: string;
};

export function readLibrary(folder: string): FoundLibrary {
  const storage = path.join(folder, libraryName);
  const empty = { queue: [], playlists: [], warning: "" };
  try {
    if (!entryAt(storage)) return { ...empty, storage };
    const text = readRegularFile(storage, { maxBytes: largestFile }).toString();
    return { ...checkedLibrary(JSON.parse(text)), storage, warning: "" };
  } catch {
    return { ...empty, ...setAside(storage) };
  }
}

export function writeLibrary(
  storage: string,
  { queue, playlists }: StoredLibrary,
  { addsPlaylist = false } = {},
): void {
  const bytes = Buffer.from(JSON.stringify({ version: 1, queue, playlists }));
  if (bytes.length > (addsPlaylist ? largestWithNewPlaylist : largestFile))
    throw new Error("The saved playlist library is full.");
  atomicFile(storage, bytes);
}

function setAside(storage: string): Pick<FoundLibrary, "storage" | "warning"> {
  const name = `${libraryName}.unreadable-${Date.now()}-${randomBytes(3).toString("hex")}`;
  try {
    if (entryAt(storage)?.isSymbolicLink()) throw new Error("A link is left where it is.");
    renameSync(storage, path.join(path.dirname(storage), name));
  } catch {
    return {
      warning:
        "Saved playlists could not be read. The original file is unchanged; this queue will only last until the app closes.",
    };
  }
  return {
    storage,
    warning: `Saved playlists could not be read. The original file was preserved as ${name}.`,
  };
}

function checkedLibrary(value: unknown): StoredLibrary {
  const { version, queue, playlists } = value as StoredLibrary & { version: unknown };
  const lists = [queue, ...expect(list(playlists, mostPlaylists)).map(({ items }) => items)];
  expect(version === 1 && lists.every(isQueue));
  expect(agree(lists.flat()) && isDistinct(playlists.map(({ id }) => id)));
  expect(playlists.every(isPlaylist));
  expect(isDistinct(playlists.map(({ kind, name }) => `${kind}:${name.toLowerCase()}`)));
  return { queue, playlists };
}

function expect<Value>(claim: Value): NonNullable<Value> {
  if (!claim) throw new Error("This library is damaged.");
  return claim;
}

const list = <Item>(value: Item[], most: number) =>
  Array.isArray(value) && value.length <= most ? value : undefined;

const isQueue = (items: MediaFile[]) =>
  list(items, mostQueued) && items.every(isMediaFile) && isDistinct(items.map(({ id }) => id));

const isDistinct = (values: string[]) => new Set(values).size === values.length;

const isId = (id: unknown) =>
  typeof id === "string" && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(id);

function isPlaylist({ id, kind, name, items }: SavedPlaylist): boolean {
  return (
    isId(id) &&
    isMediaKind(kind) &&
    typeof name === "string" &&
    name.trim() !== "" &&
    name.length <= longestPlaylistName &&
    items.every((item) => item.kind === kind)
  );
}

function isMediaFile({ id, kind, name, filename, mime, ...found }: MediaFile): boolean {
  return (
    isId(id) &&
    isMediaKind(kind) &&
    typeof filename === "string" &&
    path.isAbsolute(filename) &&
    mime !== undefined &&
    mimeTypeOf(kind, filename) === mime &&
    typeof name === "string" &&
    name.length <= longestName &&
    Number.isSafeInteger(found.size) &&
    found.size >= 1 &&
    [found.mtimeMs, found.ino, found.dev].every(Number.isFinite)
  );
}

/** One id is one file, in whatever lists it stands. */
function agree(items: MediaFile[]): boolean {
  const files = new Map<string, string>();
  return items.every(({ id, kind, filename, size, mtimeMs, ino, dev }) => {
    const file = JSON.stringify([kind, filename, size, mtimeMs, ino, dev]);
    const known = files.get(id) ?? file;
    files.set(id, known);
    return known === file;
  });
}
