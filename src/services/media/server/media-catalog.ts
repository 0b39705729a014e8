// What the server's library holds, and its playlists. Only what was shown here before can be
// played or put into a playlist.

import type {
  MediaKind,
  MediaPage,
  MediaRow,
  MediaSearch,
  PlaylistEntry,
  PlaylistMembership,
} from "../../../core/model/media";
import { readableRows, readableText } from "../../../core/model/server-rows";
import type { LibraryRequest } from "../../../core/services/workspace";
import { assertKind, isMediaKind } from "../local/media-file";
import { askLibrary, field, isItemId, refusal, type MediaConnection } from "./library-requests";
import { mediaRow, rowId } from "./media-row";

/**
 * The highest offset that browse accepts, itself included.
 */
const largestOffset = 1_000_000;
const mostOnPage = 500; // rows
const mostOnPlaylistPage = 200; // rows
const mostKept = 10_000; // rows of a kind
const mostPlaylists = 1_000;
export const mostQueued = 1_000;
const mostTracks = 10_000; // of a playlist that is changed here
const longestSearch = 160; // in UTF-16 units, as the next
const longestPlaylistName = 80;

const videoCategories = ["movie", "series", "home"];

/** As the server has it. */
type Playlist = { id: string; [field: string]: unknown };

type WholeShow = { wholeShow?: boolean };

/**
 * Keeps the rows that were read from the server, by kind and id, so that later calls can name a
 * film or song by its id alone. Browsing and reading playlists fill this store through #add; row
 * and #listed look things up in it. Requests go through #ask, which rejects a reply if the
 * connection changed while it was awaited, so such a reply adds no rows.
 */
export class MediaCatalog {
  readonly #connection: MediaConnection;
  #rows = noRows();

  constructor(connection: MediaConnection) {
    this.#connection = connection;
  }

  /**
   * Ids handed out before this are unknown afterwards, and changing a playlist with one of them
   * asks for a refresh.
   */
  forget(): void {
    this.#rows = noRows();
  }

  row(kind: MediaKind, id: string): MediaRow | undefined {
    return this.#rows[kind].get(id);
  }

  /** Where a film goes on when it is chosen again from the list as it stands. */
  keepPlace(film: MediaRow, seconds: number): void {
    // The listed row is replaced by a copy instead of being changed, so rows already handed out
    // keep their old position. A film that is no longer listed is not added again.
    const listed = this.#rows.video.get(rowId(film));
    if (listed) this.#rows.video.set(listed.id, { ...listed, position: seconds });
  }

  async browse(kind: MediaKind, search: MediaSearch): Promise<MediaPage> {
    assertKind(kind);
    const { offset = 0 } = search;
    if (!Number.isInteger(offset) || offset < 0 || offset > largestOffset)
      throw new Error("Invalid library page.");
    const reply = await this.#ask(
      kind === "music"
        ? `/music/tracks?${query({ offset, q: words(search) })}`
        : `/video/catalog?${query(videoSearch({ ...search, offset }))}`,
    );
    const items = field(reply, kind === "music" ? "tracks" : "items");
    if (!isList(items, mostOnPage)) throw new Error("The server returned an invalid library page.");
    // Cleared before the new page goes in, so that the rows about to be returned stay known. A
    // store of exactly 10,000 is kept and can grow to 10,500 with a full page. After clearing, ids
    // from earlier pages need to be browsed again.
    if (this.#rows[kind].size > mostKept) this.#rows[kind].clear();
    const rows = readableRows(
      items,
      (item) => this.#add(kind, item),
      ({ id }) => id,
    );
    // A total of 0 is left out like a missing one. The next offset counts the items received, not
    // the rows made of them: if one of 50 is unreadable, 49 rows are returned but the offset still
    // moves by 50, and no item is read twice.
    const total = field(reply, "total");
    return {
      rows,
      more: field(reply, "more") === true,
      nextOffset: offset + items.length,
      ...(typeof total === "number" && total !== 0 && { total }),
    };
  }

  async playlists(kind: MediaKind): Promise<PlaylistEntry[]> {
    assertKind(kind);
    return (await this.#playlists(kind)).map((playlist) => {
      const tracks = field(playlist, "tracks");
      return { ...asEntry(playlist), ...(Array.isArray(tracks) && { count: tracks.length }) };
    });
  }

  /** What a playlist holds, in its order. */
  async playlistRows(kind: MediaKind, id: string): Promise<MediaRow[]> {
    if (!isMediaKind(kind) || !isItemId(id)) throw new Error("Choose a server playlist.");
    return kind === "video" ? this.#playlistVideos(id) : this.#playlistSongs(id);
  }

  async createPlaylist(kind: MediaKind, name: string): Promise<unknown> {
    // The length is measured before trimming, so spaces at the ends count towards the 80. Line
    // breaks and other control characters are refused too.
    const isName =
      typeof name === "string" &&
      name.trim() !== "" &&
      name.length <= longestPlaylistName &&
      !/[\0-\x1f]/.test(name);
    if (!isMediaKind(kind) || !isName)
      throw new Error(`Enter a playlist name of 1–${longestPlaylistName} characters.`);
    return this.#ask(`/${kind}/playlists`, { method: "POST", body: { name: name.trim() } });
  }

  async membership(kind: MediaKind, id: string, options: WholeShow): Promise<PlaylistMembership[]> {
    const { source, itemId } = this.#listed(kind, id);
    // Music playlists come with their track ids, so membership is worked out here. For videos the
    // server decides, because a whole show can be meant.
    if (kind === "music")
      return (await this.#playlists(kind)).map((playlist) => {
        const tracks = field(playlist, "tracks");
        return { ...asEntry(playlist), included: Array.isArray(tracks) && tracks.includes(itemId) };
      });
    const reply = await this.#ask("/video/playlists/membership", {
      method: "POST",
      body: { source, id: itemId, wholeShow: options.wholeShow === true },
    });
    return playlistsIn(field(reply, "playlists")).map((playlist) => ({
      ...asEntry(playlist),
      included: field(playlist, "included") === true,
    }));
  }

  async setMembership(
    kind: MediaKind,
    id: string,
    playlist: string,
    included: boolean,
    options: WholeShow,
  ): Promise<unknown> {
    const { source, itemId } = this.#listed(kind, id);
    if (!isItemId(playlist) || typeof included !== "boolean")
      throw new Error("Choose a valid playlist action.");
    if (kind === "music") return this.#setSong(itemId, playlist, included);
    return this.#ask(`/video/playlists/${playlist}/items`, {
      method: "PUT",
      body: { source, id: itemId, wholeShow: options.wholeShow === true, included },
    });
  }

  /** The server refuses the change when the list has changed since it was read. */
  async #setSong(song: string, id: string, included: boolean): Promise<unknown> {
    // Read anew for each change, to send the latest revision along. If the playlist is gone, both
    // fields are undefined and the check below asks for a refresh.
    const playlist = await this.#musicPlaylist(id);
    const tracks = field(playlist, "tracks");
    const revision = field(playlist, "revision");
    if (!isList(tracks, mostTracks) || !Number.isInteger(revision))
      throw new Error("Refresh this playlist before changing it.");
    // The whole track list is sent, not just the change. Adding goes through a Set: a song already
    // there keeps its place, and doubles of other songs are merged. Removing takes out every
    // occurrence of the song.
    return this.#ask(`/music/playlists/${id}`, {
      method: "PUT",
      body: {
        name: field(playlist, "name"),
        tracks: included
          ? [...new Set([...tracks, song])]
          : tracks.filter((track) => track !== song),
        revision,
      },
    });
  }

  async #playlistVideos(playlist: string): Promise<MediaRow[]> {
    const videos: MediaRow[] = [];
    let offset = 0;
    for (let more = true; more;) {
      const search = {
        playlist,
        offset,
        sort: "title",
        onDemand: 1,
        filterOptions: 0,
      };
      const reply = await this.#ask(`/video/catalog?${query(search)}`);
      const items = field(reply, "items");
      more = field(reply, "more") === true;
      // An empty page that promises more would leave the offset where it is and the loop would
      // never end.
      if (!isList(items, mostOnPlaylistPage) || (more && items.length === 0))
        throw new Error("Invalid video playlist page.");
      // Items that give no row are dropped from the result but still count in the offset, which
      // has to match the server's own positions.
      videos.push(...items.flatMap((item) => this.#add("video", item) ?? []));
      offset += items.length;
      // Exactly 1,000 videos are accepted when the server has no more. At 1,000 with more to come,
      // it stops without asking for another page.
      if (offset > mostQueued || (more && offset === mostQueued))
        throw new Error(
          `This playlist exceeds ${mostQueued.toLocaleString("en")} videos. Choose a smaller playlist.`,
        );
    }
    if (videos.length === 0) throw new Error("This playlist has no available videos.");
    return videos;
  }

  async #playlistSongs(id: string): Promise<MediaRow[]> {
    // A playlist that isn't found gives undefined here, which fails the same check as one that is
    // too long.
    const tracks = field(await this.#musicPlaylist(id), "tracks");
    if (!isList(tracks, mostQueued))
      throw new Error(
        `This playlist is unavailable or exceeds ${mostQueued.toLocaleString("en")} tracks.`,
      );
    const songs: MediaRow[] = [];
    // Songs already known cost no request; the others are asked for one after another, which keeps
    // the playlist's order.
    for (const track of tracks.filter(isItemId)) {
      const row =
        this.row("music", rowId({ kind: "music", source: "documents", itemId: track })) ??
        (await this.#song(track));
      if (row) songs.push(row);
    }
    if (songs.length === 0) throw new Error("This playlist has no available songs.");
    return songs;
  }

  /** Nothing for a song that is no longer on the server. */
  async #song(id: string): Promise<MediaRow | undefined> {
    try {
      const reply = await this.#ask(`/music/tracks/${id}/status`);
      // The id comes after the spread, so the row is stored under the id that was asked for,
      // whatever the track says.
      return this.#add("music", { ...(field(reply, "track") as object | undefined), id });
    } catch (error) {
      // Just a 404 skips the song. Any other failure, such as a changed connection, ends the
      // reading of the whole playlist.
      if (refusal(error) === 404) return undefined;
      throw error;
    }
  }

  async #playlists(kind: MediaKind): Promise<Playlist[]> {
    const reply = await this.#ask(`/${kind}/playlists`);
    // Music playlists arrive as a bare list, video playlists inside a "playlists" field.
    return playlistsIn(kind === "music" ? reply : field(reply, "playlists"));
  }

  async #musicPlaylist(id: string): Promise<Playlist | undefined> {
    return (await this.#playlists("music")).find((playlist) => playlist.id === id);
  }

  #listed(kind: MediaKind, id: string): MediaRow {
    // The kind is checked first, because #rows has no map for an unknown one and the lookup would
    // fail with a less helpful error.
    const row = isMediaKind(kind) ? this.row(kind, id) : undefined;
    if (!row) throw new Error("Refresh the library before changing this playlist.");
    return row;
  }

  #add(kind: MediaKind, item: unknown): MediaRow | undefined {
    // The generation becomes part of the row's artwork address, which is answered only while that
    // generation is current.
    const row = mediaRow(kind, item, this.#connection.generation);
    if (row) this.#rows[kind].set(row.id, row);
    return row;
  }

  #ask(route: string, options?: LibraryRequest) {
    return askLibrary(this.#connection, route, options);
  }
}

const noRows = () => ({
  music: new Map<string, MediaRow>(),
  video: new Map<string, MediaRow>(),
});

const isList = (value: unknown, most: number): value is unknown[] =>
  Array.isArray(value) && value.length <= most;

function playlistsIn(value: unknown): Playlist[] {
  if (!isList(value, mostPlaylists)) throw new Error("Invalid server playlists.");
  // A playlist without a usable id is left out alone, while a value that is no list, or too long,
  // fails as a whole.
  return readableRows(
    value,
    (playlist) => (isItemId(playlist.id) ? (playlist as Playlist) : undefined),
    ({ id }) => id,
  );
}

const asEntry = ({ id, name }: Playlist) => ({ id, name: readableText(name, 100) });

/** Without the values that are missing, and in this order. */
function query(values: Record<string, string | number | undefined>): URLSearchParams {
  const search = new URLSearchParams();
  for (const [name, value] of Object.entries(values))
    if (value !== undefined) search.set(name, String(value));
  return search;
}

/**
 * An empty search becomes undefined, so that query leaves q out.
 */
const words = ({ q }: MediaSearch) => readableText(q, longestSearch) || undefined;

function videoSearch({ offset, category, show, ...search }: MediaSearch) {
  if (show && !isItemId(show)) throw new Error("Invalid show.");
  // An unknown or empty category is dropped instead of refused, and the search then covers all
  // categories.
  return {
    offset,
    category: videoCategories.includes(category ?? "") ? category : undefined,
    sort: "title",
    group: "shows",
    onDemand: 1,
    filterOptions: 0,
    q: words(search),
    show: show || undefined,
  };
}
