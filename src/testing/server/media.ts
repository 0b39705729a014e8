// The music and video libraries: what is in them, playlists, covers, and how far each film
// was watched. How they play is told in `streams.ts`.

import path from "node:path";
import type { Answer } from "./answers";
import type { Content, ContentSource } from "./contents";
import {
  Breach,
  expectQuery,
  isCount,
  isFlag,
  isId,
  isNumber,
  isShortText,
  jsonBody,
  listOf,
  only,
  Refusal,
  type ServerRequest,
} from "./requests";
import type { Routes, ServerCore } from "./server-core";

/**
 * Songs share the source "documents", which is why their routes can leave the source out of the
 * path.
 */
type Song = {
  kind: "music";
  id: string;
  source: "documents";
  title: string;
  artist?: string;
  album?: string;
  duration?: number; // in seconds
  /** The document whose cover it shows, when it has none of its own. */
  artworkSource?: string;
  /** "converted" songs have a ticket of their own; "file" is fetched as it lies there. */
  plays: "file" | "converted";
};

export type Film = {
  kind: "video";
  id: string;
  source: "documents" | "media";
  title: string;
  description?: string;
  category: "movie" | "series" | "home";
  /** Episodes of one series share these two. */
  showId?: string;
  show?: string;
  season?: number;
  episode?: number;
  duration?: number; // in seconds
  /** Where it was last left, in seconds. */
  position?: number;
  /** As one file, as a stream in two qualities, or as a file after a minute of preparation. */
  plays: "file" | "stream" | "prepared";
};

/**
 * What the server adds to a song or film. `#row` takes these fields out again, and sends the size
 * and whether the item is ready instead.
 */
type Stored = {
  content: Content;
  cover?: Content;
  /** From when on it can be played, on the server's clock. */
  readyAt: number;
};

export type MediaItem = (Song | Film) & Stored;

const preparation = 60_000; // ms

/**
 * `tracks` holds keys such as "documents:song-1", made by `trackOf`. Clients see them like that
 * for videos, but as bare ids for music.
 */
type Playlist = { id: string; name: string; tracks: string[]; revision: number };

/** A clip that stands with the tests. */
export const clip = (name: string) => ({ file: path.resolve("tests/fixtures/media", name) });

/**
 * Songs and films share one map, keyed by source and id, and playlists hold those keys. `addSong`
 * and `addFilm` fill the map through `#add`, and the routes read it through `#sorted` and `#page`.
 * Rows are made anew for each answer, so a changed position or a finished preparation shows in the
 * next one.
 */
export class Media {
  /** Rows on a page. */
  pageSize = 100;
  /** What clients said about playing, in that order. */
  readonly sessions: { source: string; id: string; active: boolean }[] = [];
  readonly playlists = { music: new Map<string, Playlist>(), video: new Map<string, Playlist>() };

  readonly #core: ServerCore;
  /** By source and id. */
  readonly #items = new Map<string, MediaItem>();
  /**
   * One count for songs, films and playlists: after "song-1" the next film is "film-2".
   */
  #made = 0;

  constructor(core: ServerCore) {
    this.#core = core;
  }

  /** Covers are PNG pictures. */
  addSong(song: Partial<Song>, music: ContentSource = clip("song.mp3"), cover?: ContentSource) {
    const id = song.id ?? this.#newId("song");
    // Given fields win over the usual ones, except that `kind` and `id` are set last. A song
    // without a title is called by its id.
    const usual = { source: "documents", title: id, duration: 3, plays: "file" } as const;
    return this.#add({ ...usual, ...song, kind: "music", id }, "song.mp3", music, cover);
  }

  addFilm(film: Partial<Film>, video: ContentSource = clip("film.mp4"), cover?: ContentSource) {
    const id = film.id ?? this.#newId("film");
    const usual = {
      source: "media",
      category: "movie",
      title: id,
      duration: 4,
      plays: "file",
    } as const;
    return this.#add({ ...usual, ...film, kind: "video", id }, "film.mp4", video, cover);
  }

  find(source: string, id: string): MediaItem | undefined {
    return this.#items.get(`${source}:${id}`);
  }

  /**
   * Playlists keep the key of a removed item. `#videoPlaylist` passes over it when it makes the
   * rows.
   */
  remove({ source, id }: { source: string; id: string }): void {
    this.#items.delete(`${source}:${id}`);
  }

  addPlaylist(kind: "music" | "video", name: string, items: MediaItem[] = []): Playlist {
    const id = this.#newId("playlist");
    const playlist = { id, name, tracks: items.map(trackOf), revision: 1 };
    this.playlists[kind].set(id, playlist);
    return playlist;
  }

  /** The item that a path names by its id, and by its source unless it is a song. */
  named({ names: { source = "documents", id } }: ServerRequest): MediaItem {
    // Routes for documents have no `:source` in their path, hence the default in the parameters.
    const item = this.find(source, id);
    if (!item) throw new Refusal(404, "This title is no longer on the server.");
    return item;
  }

  /**
   * A `readyAt` of 0 is ready from the start, and Infinity stays unready until `prepare` lowers
   * it.
   */
  isReady({ readyAt }: MediaItem): boolean {
    return readyAt <= this.#core.now();
  }

  /** Begins to prepare a film that needs it. */
  prepare(item: MediaItem): void {
    // The smaller value wins, so asking again doesn't start the minute anew. Begun at 100,000 the
    // film is ready at 160,000; a second call at 130,000 compares that with 190,000 and keeps
    // 160,000. An item at 0 stays ready.
    item.readyAt = Math.min(item.readyAt, this.#core.now() + preparation);
  }

  readonly routes: Routes = {
    "GET /api/native/zezavav/music/tracks": (request) => {
      const query = expectQuery(request, "offset", "q?");
      // Without `q` the words are null, and `isFound` then lets each song through.
      const songs = this.#sorted((item) => item.kind === "music" && isFound(item, query.get("q")));
      // The rows go out as `tracks`; `more` and `total` keep their names.
      const { items: tracks, ...page } = this.#page(request, songs);
      return { json: { tracks, ...page } };
    },

    "GET /api/native/zezavav/music/tracks/:id/status": (request) => ({
      json: { track: this.#row(this.named(request)) },
    }),

    "GET /api/native/zezavav/video/catalog": (request) => ({
      json: request.query.has("playlist") ? this.#videoPlaylist(request) : this.#videos(request),
    }),

    "GET /api/native/zezavav/music/playlists": () => ({
      json: [...this.playlists.music.values()].map((playlist) => ({
        ...playlist,
        tracks: playlist.tracks.map((track) => track.replace("documents:", "")),
      })),
    }),

    "GET /api/native/zezavav/video/playlists": () => ({
      json: { playlists: [...this.playlists.video.values()] },
    }),

    "POST /api/native/zezavav/music/playlists": (request) => this.#create(request, "music"),
    "POST /api/native/zezavav/video/playlists": (request) => this.#create(request, "video"),

    "PUT /api/native/zezavav/music/playlists/:id": (request) => {
      const body = jsonBody(request, {
        name: isShortText(80),
        tracks: listOf(isId),
        revision: isCount,
      });
      const playlist = this.#playlist(request, "music");
      // Must come before the fields are set. If two devices hold revision 1, the first to save
      // makes it 2, and the second is refused instead of undoing that change.
      if (playlist.revision !== body.revision)
        throw new Refusal(409, "This playlist was changed on another device.");
      playlist.name = body.name;
      // Clients send bare ids, but the stored list holds keys with the source. The answer below
      // returns the bare ids, as the list of playlists does.
      playlist.tracks = body.tracks.map((id) => `documents:${id}`);
      playlist.revision += 1;
      return { json: { ...playlist, tracks: body.tracks } };
    },

    "POST /api/native/zezavav/video/playlists/membership": (request) => {
      const tracks = this.#meant(
        jsonBody(request, { source: isSource, id: isId, wholeShow: isFlag }),
      );
      // A series counts as included only when the playlist has every episode; with one of two it
      // doesn't.
      const playlists = [...this.playlists.video.values()].map((playlist) => ({
        id: playlist.id,
        name: playlist.name,
        included: tracks.every((track) => playlist.tracks.includes(track)),
      }));
      return { json: { playlists } };
    },

    "PUT /api/native/zezavav/video/playlists/:id/items": (request) => {
      const body = jsonBody(request, {
        source: isSource,
        id: isId,
        wholeShow: isFlag,
        included: isFlag,
      });
      const playlist = this.#playlist(request, "video");
      const tracks = this.#meant(body);
      // Taking the tracks out first serves both cases. Removing ends here, and adding puts them at
      // the end without doubles: adding A to A, B, C gives B, C, A.
      const others = playlist.tracks.filter((track) => !tracks.includes(track));
      playlist.tracks = body.included ? [...others, ...tracks] : others;
      return { json: playlist };
    },

    "PUT /api/native/zezavav/video/:source/:id/watch": (request) => {
      // All three fields must be there and valid, but only the position is kept.
      const { position } = jsonBody(request, {
        position: isNumber,
        duration: isNumber,
        active: isFlag,
      });
      // Writes into the stored item itself, so the next row of this title carries the new
      // position.
      Object.assign(this.named(request), { position });
      return { json: {} };
    },

    "POST /api/native/zezavav/playback/session": (request) => {
      const session = jsonBody(request, { source: isSource, id: isId, active: isFlag });
      // `named` reads the path, but here source and id come in the body, so the item is looked up
      // directly.
      if (!this.find(session.source, session.id))
        throw new Refusal(404, "This title is no longer on the server.");
      this.sessions.push(session);
      return { json: {} };
    },

    "GET /api/native/zezavav/documents/:id/poster": (request) => cover(this.named(request)),
    "GET /api/native/zezavav/video/:source/:id/cover": (request) => {
      // The scope is checked but doesn't change the answer: both values give the cover of the item
      // in the path.
      if (!/^(item|show)$/.test(expectQuery(request, "scope").get("scope")!))
        throw new Breach("A cover is that of an item or of a show.");
      return cover(this.named(request));
    },
  };

  #add(
    item: Song | Film,
    name: string,
    source: ContentSource,
    picture: ContentSource | undefined,
  ): MediaItem {
    // A source that names a file is kept under that path, anything else under the usual name.
    // `typeof` is asked first because `in` throws on a string.
    const file = typeof source === "object" && "file" in source ? source.file : name;
    const content = this.#core.contents.keep(file, source);
    const cover =
      picture === undefined ? undefined : this.#core.contents.keep("cover.png", picture);
    // Infinity means that no amount of time makes the film ready; only `prepare` sets a time that
    // the clock can reach.
    const readyAt = item.plays === "prepared" ? Infinity : 0;
    const whole = { ...item, content, cover, readyAt };
    // An item with the same source and id takes the place of the earlier one. The object stored is
    // also the one returned, so tests see later changes in it.
    this.#items.set(trackOf(item), whole);
    return whole;
  }

  #newId(kind: string): string {
    this.#made += 1;
    return `${kind}-${this.#made}`;
  }

  /**
   * Sorts a new array, so the map keeps its order. Items with equal titles stay in the order in
   * which they were added.
   */
  #sorted(isWanted: (item: MediaItem) => boolean): MediaItem[] {
    const items = [...this.#items.values()].filter(isWanted);
    return items.sort((a, b) => a.title.localeCompare(b.title));
  }

  /**
   * The cast holds because the filter lets only videos through.
   */
  #films(isWanted: (film: Film) => boolean): (Film & Stored)[] {
    return this.#sorted((item) => item.kind === "video" && isWanted(item)) as (Film & Stored)[];
  }

  /** As it is sent. What only the server knows stays here. */
  #row(item: MediaItem) {
    const { content, cover, plays, readyAt, kind, ...row } = item;
    // For a song, true if it has a cover or borrows one from another document. For a film it stays
    // undefined, which JSON leaves out.
    const artwork = kind === "music" ? !!(cover ?? item.artworkSource) : undefined;
    return { ...row, size: content.size, ready: this.isReady(item), artwork, artworkRevision: 1 };
  }

  /** After a change of the list, a row that came in front of it moves all others on. */
  #page({ query, listChanged }: ServerRequest, all: MediaItem[]) {
    const offset = Number(query.get("offset"));
    if (!isCount(offset)) throw new Breach("The offset is a whole number.");
    // With offset 2 the page starts at row 1, so the last row of the page before is sent again. At
    // offset 0 there is nothing to go back to.
    const first = Math.max(0, listChanged ? offset - 1 : offset);
    const items = all.slice(first, first + this.pageSize).map((item) => this.#row(item));
    // With three rows and two on a page, the first page gives 0 + 2 < 3, so more follow. A page
    // from row 1 gives 1 + 2 = 3, so it is the last.
    return { items, more: first + items.length < all.length, total: all.length };
  }

  #videos(request: ServerRequest) {
    const fixed = ["sort", "group", "onDemand", "filterOptions"];
    const query = expectQuery(request, "offset", "category?", ...fixed, "q?", "show?");
    // Compares the raw address, so these four must stand together, in this order and with these
    // values.
    if (!request.address.includes("&sort=title&group=shows&onDemand=1&filterOptions=0"))
      throw new Breach("The catalog is asked for in another way.");
    const [category, show] = [query.get("category"), query.get("show")];
    const films = this.#films(
      (film) =>
        (!category || film.category === category) &&
        (!show || film.showId === show) &&
        isFound(film, query.get("q")),
    );
    // Within one series the order is by episode, not by title. Sorting in place is fine, as
    // `#films` returns a new array.
    if (show) return this.#page(request, films.sort(byEpisode));
    // One row stands for a whole series.
    const shows = new Set<string>();
    // `add` returns the set, which is truthy, so the first film of a series passes and is noted in
    // one step, and later ones are dropped. The films come sorted by title and already filtered,
    // so the row is the first match by title, not the first episode.
    const rows = films.filter(({ showId }) => !showId || (!shows.has(showId) && shows.add(showId)));
    return this.#page(request, rows);
  }

  #videoPlaylist(request: ServerRequest) {
    const query = expectQuery(request, "playlist", "offset", "sort", "onDemand", "filterOptions");
    if (!request.address.endsWith("&sort=title&onDemand=1&filterOptions=0"))
      throw new Breach("The playlist is asked for in another way.");
    const playlist = this.playlists.video.get(query.get("playlist")!);
    if (!playlist) throw new Refusal(404, "This playlist is no longer on the server.");
    // Keeps the order of the playlist. A key whose item is gone gives an empty array, which
    // `flatMap` drops, so neither the rows nor `total` count it.
    const items = playlist.tracks.flatMap((track) => this.#items.get(track) ?? []);
    return this.#page(request, items);
  }

  #create(request: ServerRequest, kind: "music" | "video"): Answer {
    return { json: this.addPlaylist(kind, jsonBody(request, { name: isShortText(80) }).name) };
  }

  #playlist({ names }: ServerRequest, kind: "music" | "video"): Playlist {
    const playlist = this.playlists[kind].get(names.id);
    if (!playlist) throw new Refusal(404, "This playlist is no longer on the server.");
    return playlist;
  }

  /** One video, or all episodes of its series. */
  #meant({ source, id, wholeShow }: { source: string; id: string; wholeShow: boolean }): string[] {
    const item = this.find(source, id);
    // Covers both an unknown id and a song, since `item?.kind` is "video" in neither case.
    if (item?.kind !== "video") throw new Refusal(404, "This title is no longer on the server.");
    if (!wholeShow || !item.showId) return [trackOf(item)];
    // Starts from the series, not from the named episode, so whichever episode a client names, the
    // same keys come out in the same order.
    return this.#films(({ showId }) => showId === item.showId)
      .sort(byEpisode)
      .map(trackOf);
  }
}

const isSource = only("documents", "media");

/**
 * `find` and `remove` build the same text by hand. All three must agree, or items would be stored
 * under keys that nobody finds.
 */
const trackOf = ({ source, id }: { source: string; id: string }) => `${source}:${id}`;

function isFound(item: Song | Film, words: string | null): boolean {
  // Missing texts become empty in the join. The line break keeps a search from matching across the
  // end of a title and the start of the artist.
  const texts = [item.title, ...(item.kind === "music" ? [item.artist, item.album] : [item.show])];
  return texts
    .join("\n")
    .toLowerCase()
    .includes((words ?? "").toLowerCase());
}

/**
 * The season decides, and the episode only when the difference is 0. A missing number counts as 0,
 * so such a film comes before season 1.
 */
function byEpisode(a: Film, b: Film): number {
  return (a.season ?? 0) - (b.season ?? 0) || (a.episode ?? 0) - (b.episode ?? 0);
}

function cover({ cover: content }: MediaItem): Answer {
  if (!content) throw new Refusal(404, "This title has no cover.");
  return { content };
}
