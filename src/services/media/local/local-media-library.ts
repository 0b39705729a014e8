// The songs and films that the user picked on this computer: what is queued, the playlists
// saved from it, and their bytes for the players. The files themselves are never touched.
//
// The screens know a file by an id alone, and get its bytes only while it is the file that
// was picked.

import type { ReadStream } from "node:fs";
import type { LocalMediaLibrary as Library } from "../../../core/services/media";
import type { MediaKind, QueueRow, SavedPlaylists } from "../../../core/model/media";
import type { AddressAnswer, AddressRequest } from "../../../shell/shell";
import {
  assertKind,
  chosenFile,
  hasSameContent,
  isMediaKind,
  type Identity,
  type MediaFile,
} from "./media-file";
import { fileAnswer } from "./file-answer";
import {
  longestPlaylistName,
  mostPlaylists,
  mostQueued,
  readLibrary,
  writeLibrary,
  type SavedPlaylist,
  type StoredLibrary,
} from "./stored-library";

const mostChosen = 200; // files at once
const pieceSize = 256 * 1024; // bytes

export class LocalMediaLibrary implements Library {
  #queue: ReadonlyMap<string, MediaFile> = new Map();
  #playlists: SavedPlaylist[] = [];
  #storage: string | undefined;
  #warning = "";
  readonly #streams = new Map<ReadStream, MediaKind>();
  /**
   * The inode and device of each file, from the first look in this run. They outlast no
   * restart: devices are numbered as they are mounted, and FAT sticks number their files anew.
   */
  readonly #seen = new Map<string, Pick<Identity, "ino" | "dev">>();

  initialize(dataDirectory: string): void {
    const { queue, playlists, storage, warning } = readLibrary(dataDirectory);
    this.#queue = byId(queue);
    this.#playlists = playlists;
    this.#storage = storage;
    this.#warning = warning;
  }

  get items(): ReadonlyMap<string, MediaFile> {
    return this.#queue;
  }

  list(kind: MediaKind): QueueRow[] {
    return this.#queued(kind).map(asRow);
  }

  add(kind: MediaKind, files: string[]): QueueRow[] {
    if (!isMediaKind(kind) || !Array.isArray(files) || files.length > mostChosen)
      throw new Error(`Choose up to ${mostChosen} local media files.`);
    const queue = new Map(this.#queue);
    const known = new Map(this.#queued(kind).map((item) => [item.filename, item]));
    let replaces = false;
    for (const file of files) {
      const chosen = chosenFile(kind, file);
      const old = known.get(chosen.filename);
      if (old && this.#isUntouched(old, chosen)) continue;
      if (old) replaces = queue.delete(old.id);
      queue.set(chosen.id, chosen);
      known.set(chosen.filename, chosen);
      this.#seen.set(chosen.id, chosen);
    }
    this.#change({ queue: [...queue.values()] });
    if (replaces) this.#endStreams(kind);
    return this.list(kind);
  }

  clear(kind: MediaKind): QueueRow[] {
    assertKind(kind);
    this.#replaceQueue(kind, []);
    return [];
  }

  savedPlaylists(kind: MediaKind): SavedPlaylists {
    assertKind(kind);
    const playlists = this.#playlists.filter((playlist) => playlist.kind === kind);
    return {
      playlists: playlists.map(({ id, name, items }) => ({ id, name, count: items.length })),
      warning: this.#warning,
    };
  }

  savePlaylist(kind: MediaKind, given: string): SavedPlaylists {
    const name = isMediaKind(kind) && playlistName(given);
    if (!name) throw new Error(`Use a playlist name of 1–${longestPlaylistName} characters.`);
    if (!this.#storage)
      throw new Error("Saved playlist storage is unavailable. Your current queue remains open.");
    if (this.#playlists.length >= mostPlaylists)
      throw new Error(`Use up to ${mostPlaylists} saved playlists.`);
    const isTaken = this.#playlists.some(
      (playlist) => playlist.kind === kind && playlist.name.toLowerCase() === name.toLowerCase(),
    );
    if (isTaken) throw new Error("A playlist with this name already exists. Use a different name.");
    const items = this.#queued(kind);
    if (items.length === 0) throw new Error("Add files to the queue first.");
    const playlist = { id: crypto.randomUUID(), kind, name, items };
    this.#change({ playlists: [...this.#playlists, playlist] });
    return this.savedPlaylists(kind);
  }

  loadPlaylist(kind: MediaKind, id: string): QueueRow[] {
    const playlist = this.#playlists.find((saved) => saved.id === id && saved.kind === kind);
    if (!playlist) throw new Error("This saved playlist is unavailable.");
    this.#replaceQueue(kind, playlist.items);
    return this.list(kind);
  }

  /** Answers "/media/" and the id of a queued file. */
  async response(request: AddressRequest): Promise<AddressAnswer> {
    const [, id = ""] = /^tamwick:\/\/zezavav\/media\/([0-9a-f-]{36})$/.exec(request.address) ?? [];
    const item = this.#queue.get(id);
    if (!item) return { status: 404 };
    return fileAnswer(item, request, {
      isUntouched: (found) => this.#isUntouched(item, found),
      stream: (file, { start, end }) => {
        const stream = file.createReadStream({ start, end, highWaterMark: pieceSize });
        this.#streams.set(stream, item.kind);
        return stream.once("close", () => this.#streams.delete(stream));
      },
    });
  }

  close(): void {
    this.#endStreams();
    this.#queue = new Map();
  }

  #queued(kind: MediaKind): MediaFile[] {
    return [...this.#queue.values()].filter((item) => item.kind === kind);
  }

  #replaceQueue(kind: MediaKind, items: MediaFile[]) {
    const others = [...this.#queue.values()].filter((item) => item.kind !== kind);
    this.#change({ queue: [...others, ...items] });
    this.#endStreams(kind);
  }

  /** Is on the disk before it is true here: a write that fails changes nothing. */
  #change(change: Partial<StoredLibrary>) {
    const { queue, playlists }: StoredLibrary = {
      queue: [...this.#queue.values()],
      playlists: this.#playlists,
      ...change,
    };
    if (queue.length > mostQueued)
      throw new Error(
        `Clear a playlist before adding more than ${mostQueued.toLocaleString("en")} files.`,
      );
    if (this.#storage)
      writeLibrary(this.#storage, { queue, playlists }, { addsPlaylist: !!change.playlists });
    this.#queue = byId(queue);
    this.#playlists = playlists;
  }

  #isUntouched(item: MediaFile, found: Identity): boolean {
    if (!hasSameContent(item, found)) return false;
    const seen = this.#seen.get(item.id);
    if (!seen) this.#seen.set(item.id, found);
    return !seen || (seen.ino === found.ino && seen.dev === found.dev);
  }

  /** Players must not go on with a file that has left its queue. */
  #endStreams(kind?: MediaKind) {
    for (const [stream, its] of this.#streams) if (!kind || its === kind) stream.destroy();
  }
}

const byId = (items: MediaFile[]) => new Map(items.map((item) => [item.id, item]));

const asRow = ({ id, name, size, mime }: MediaFile): QueueRow => ({
  id,
  name,
  size,
  mime,
  url: `tamwick://zezavav/media/${id}`,
});

/** Nothing for names that no playlist may have. */
function playlistName(name: unknown): string | undefined {
  const isOne =
    typeof name === "string" && name.length <= longestPlaylistName && !/[\0-\x1f]/.test(name);
  return isOne ? name.trim() : undefined;
}
