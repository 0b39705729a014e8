// Asks the server for its files and photos: one page of a folder at a time, or a whole file.

import type { ContentFolder, ContentSearch } from "../../core/model/content";
import { cutText } from "../../core/model/text/cut-text";
import { isRecord } from "../../core/model/is-record";
import { readableRows, readableText } from "../../core/model/server-rows";
import type { LibraryRequest } from "../../core/services/workspace";
import { wholeBody } from "../../core/services/whole-body";
import { mediaJson } from "../transport/media-json";
import { largestFile } from "./photo-header";

/** What the library needs of the connection manager. */
export type ContentConnection = {
  /** Raised with each change of the connection. */
  readonly generation: number;
  libraryRequest(path: string, options?: LibraryRequest): Promise<Response>;
};

/** A file as it was when it was listed. */
export type ServerItem = {
  id: string;
  source: "documents" | "media";
  name: string;
  /** In bytes. */
  size: number;
  revision: number;
  updated_at: number;
  mime: string | undefined;
  /** Of the connection that listed it. */
  generation: number;
};

const route = "/api/native/zezavav/zezavav-content";
const largestOffset = 1_000_000;
const mostItems = 100; // on a page
const mostFolders = 1_000;
const longestName = 300; // in UTF-16 units, like the next
const longestSearch = 160;

type ServerPage = {
  items: ServerItem[];
  folders: ContentFolder[];
  more: boolean;
  /** Where the next page begins. */
  nextOffset: number;
};

export async function browseServer(
  connection: ContentConnection,
  kind: "files" | "photos",
  { folder = "", q = "", offset = 0 }: ContentSearch,
): Promise<ServerPage> {
  const isPage =
    (kind === "files" || kind === "photos") && (folder === "" || isId(folder)) && isOffset(offset);
  if (!isPage) throw new Error("Choose a valid library page.");
  const { generation } = connection;
  const search = { kind, folder, q: cutText(q, longestSearch), offset: String(offset) };
  const answer = await connection.libraryRequest(`${route}?${new URLSearchParams(search)}`);
  const page = await mediaJson(answer);
  if (generation !== connection.generation) throw accountChanged();

  const { items, folders, more } = isRecord(page) ? page : {};
  if (!isList(items, mostItems) || !isList(folders, mostFolders)) throw invalidFolder();
  return {
    items: readableRows(
      items,
      (item) => serverItem(item, generation),
      ({ source, id }) => `${source}:${id}`,
    ),
    folders: readableRows(folders, contentFolder, ({ id }) => id),
    more: more === true,
    nextOffset: offset + items.length,
  };
}

/** The whole file, if it still is the one that was listed. */
export async function downloadFile(
  connection: ContentConnection,
  { id, source, size, revision, updated_at, generation }: ServerItem,
): Promise<Uint8Array> {
  if (size > largestFile) throw new Error(tooLarge);
  const version = new URLSearchParams({ revision: String(revision), updated: String(updated_at) });
  const answer = await connection.libraryRequest(`${route}/${source}/${id}/file?${version}`);
  const bytes = await fileBytes(answer);
  if (generation !== connection.generation) throw accountChanged();
  if (bytes.length !== size)
    throw new Error("The download was incomplete. Your existing files are unchanged.");
  return bytes;
}

const tooLarge = "Use folder sync for files larger than 20 MiB.";

async function fileBytes(answer: Response): Promise<Uint8Array> {
  if (answer.ok) return wholeBody(answer, { largest: largestFile, tooLarge, endsWhenSilent: true });
  answer.body?.cancel().catch(() => {}); // the refusal is told below
  throw new Error(
    answer.status === 409
      ? "This file changed. Refresh and try again."
      : "The file is unavailable or did not pass the server scan.",
  );
}

export const accountChanged = () => new Error("The connected account changed.");
const invalidFolder = () => new Error("Invalid server folder.");

export const isOffset = (offset: unknown) =>
  Number.isInteger(offset) && (offset as number) >= 0 && (offset as number) <= largestOffset;

const isList = (value: unknown, most: number): value is unknown[] =>
  Array.isArray(value) && value.length <= most;
const isId = (id: unknown): id is string => typeof id === "string" && /^[\w-]{1,160}$/.test(id);

function serverItem(item: Record<string, unknown>, generation: number): ServerItem | undefined {
  const { id, source, size, revision, updated_at, mime_type } = item;
  const isSource = source === "documents" || source === "media";
  const areNumbers = [size, revision, updated_at].every(Number.isSafeInteger);
  if (!isId(id) || !isSource || !areNumbers || (size as number) < 0) return undefined;
  return {
    ...{ id, source, name: nameOf(item), generation },
    ...({ size, revision, updated_at } as Pick<ServerItem, "size" | "revision" | "updated_at">),
    mime: typeof mime_type === "string" ? mime_type : undefined,
  };
}

function contentFolder(folder: Record<string, unknown>): ContentFolder | undefined {
  return isId(folder.id) ? { id: folder.id, name: nameOf(folder) } : undefined;
}

const nameOf = ({ name }: Record<string, unknown>) => readableText(name, longestName) || "Untitled";
