// The server's files and photos as its library shows them: folder by folder, or all photos
// at once, and each file as it was when it was listed.

import { isBelow, nameOf, parentOf } from "./paths";
import { Breach, expectQuery, isCount, isId, Refusal, type ServerRequest } from "./requests";
import type { Routes } from "./server-core";
import type { StoredFile, StoredFiles } from "./stored-files";

export function libraryRoutes(stored: StoredFiles): Routes {
  return {
    "GET /api/native/zezavav/zezavav-content": (request) => {
      const query = expectQuery(request, "kind", "folder", "q", "offset");
      const offset = Number(query.get("offset"));
      const words = query.get("q")!;
      const isKnown = /^(files|photos)$/.test(query.get("kind")!);
      if (!isKnown || !isCount(offset) || words.length > 160)
        throw new Breach("This isn't a library page.");
      const folder = folderOf(request);
      const found = query.get("kind") === "photos" ? photos(folder) : files(folder, words);
      const all = found.filter(({ path }) =>
        nameOf(path).toLowerCase().includes(words.toLowerCase()),
      );
      // After a change of the list, a row that came in front of it moves all others on.
      const first = Math.max(0, request.listChanged ? offset - 1 : offset);
      const items = all.slice(first, first + stored.libraryFilesPerPage).map(item);
      const folders = query.get("kind") === "files" && !words ? foldersIn(folder) : [];
      return { json: { items, folders, more: first + items.length < all.length } };
    },

    "GET /api/native/zezavav/zezavav-content/documents/:id/file": (request) => {
      const query = expectQuery(request, "revision", "updated");
      const file = stored.file(request.names.id);
      if (!file) throw new Refusal(404, "This file is no longer on the server.");
      const { revision, updated_at } = item(file);
      if (`${revision} ${updated_at}` !== `${query.get("revision")} ${query.get("updated")}`)
        throw new Refusal(409, "This file has changed on the server.");
      return { content: file.content };
    },
  };

  /** Its path, empty for the top. */
  function folderOf({ query }: ServerRequest): string {
    const id = query.get("folder")!;
    if (!id) return "";
    if (!isId(id)) throw new Breach("This isn't the id of a folder.");
    const folder = stored.folder(id);
    if (!folder) throw new Refusal(404, "This folder is no longer on the server.");
    return folder.path;
  }

  /** The newest first, with those in folders below. */
  function photos(folder: string): StoredFile[] {
    return stored
      .files()
      .filter(({ path, content }) => isPhoto(content.type) && (!folder || isBelow(path, folder)))
      .sort((a, b) => b.changedAt - a.changedAt || (a.path < b.path ? -1 : 1));
  }

  /** A search looks into the folders below, too. */
  function files(folder: string, words: string): StoredFile[] {
    const isInside = ({ path }: StoredFile) =>
      words ? !folder || isBelow(path, folder) : parentOf(path) === folder;
    return stored
      .files()
      .filter(isInside)
      .sort((a, b) => nameOf(a.path).localeCompare(nameOf(b.path)));
  }

  function foldersIn(folder: string) {
    const inside = stored.folders().filter(({ path }) => parentOf(path) === folder);
    return inside.map(({ id, path }) => ({ id, name: nameOf(path) }));
  }
}

const isPhoto = (type: string) => type === "image/png" || type === "image/jpeg";

function item({ id, path, revision, changedAt, content }: StoredFile) {
  return {
    id,
    source: "documents",
    name: nameOf(path),
    size: content.size,
    revision,
    updated_at: changedAt,
    mime_type: content.type,
  };
}
