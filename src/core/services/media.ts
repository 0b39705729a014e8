// Music, video and their windows, as the core uses them.

import type {
  MediaKind,
  MediaPage,
  MediaSearch,
  PlaylistEntry,
  PlaylistMembership,
  QueueRow,
  SavedPlaylists,
  VideoPlayback,
  VideoWindowState,
} from "../model/media";
import type { AddressAnswer, AddressRequest } from "../../shell/shell";

export interface LocalMediaLibrary {
  /** Every queued file with its real path. */
  readonly items: ReadonlyMap<string, { id: string; kind: MediaKind; filename: string }>;
  initialize(dataDirectory: string): void;
  list(kind: MediaKind): QueueRow[];
  /** Answers the kind's whole queue. */
  add(kind: MediaKind, files: string[]): QueueRow[];
  clear(kind: MediaKind): QueueRow[];
  savedPlaylists(kind: MediaKind): SavedPlaylists;
  savePlaylist(kind: MediaKind, name: string): SavedPlaylists;
  loadPlaylist(kind: MediaKind, id: string): QueueRow[];
  response(request: AddressRequest): Promise<AddressAnswer>;
  close(): void;
}

export interface ServerMediaLibrary {
  /** Of the connection that queues and catalogue belong to. */
  readonly generation: number;
  /** Takes the connection's current account and drops what belonged to the last one. */
  context(): void;
  browse(kind: MediaKind, search: MediaSearch): Promise<MediaPage>;
  playlists(kind: MediaKind): Promise<PlaylistEntry[]>;
  playlistQueue(kind: MediaKind, id: string): Promise<QueueRow[]>;
  playlistCreate(kind: MediaKind, name: string): Promise<unknown>;
  playlistMembership(
    kind: MediaKind,
    id: string,
    options: { wholeShow?: boolean },
  ): Promise<PlaylistMembership[]>;
  playlistSet(
    kind: MediaKind,
    id: string,
    playlist: string,
    included: boolean,
    options: { wholeShow?: boolean },
  ): Promise<unknown>;
  queue(kind: MediaKind, ids: string[]): QueueRow[] | Promise<QueueRow[]>;
  list(kind: MediaKind): QueueRow[];
  clear(kind: MediaKind): QueueRow[];
  videoOffer(id: string): Promise<Record<string, unknown> | null>;
  prepare(id: string, capabilities?: unknown): Promise<QueueRow>;
  progress(
    id: string,
    report: { time: number; duration: number; active: boolean },
  ): Promise<void> | void;
  response(request: AddressRequest): Promise<AddressAnswer>;
}

/** Both libraries as one: each kind's queue is either local or the server's. */
export type PlaybackLibrary = {
  list(kind: MediaKind): QueueRow[];
  prepare(id: string, capabilities?: unknown): Promise<QueueRow | undefined>;
  progress(id: string, report: { time: number; duration: number; playing: boolean }): Promise<void>;
};

export interface DetachedVideoPlayer {
  state(): VideoWindowState;
  open(playback: VideoPlayback): Promise<VideoWindowState>;
  configure(options: { advance?: boolean; repeat?: boolean }): VideoWindowState;
  focus(): VideoWindowState | Promise<VideoWindowState>;
  close(): void | Promise<void>;
}

/** Answers the artwork of a server item. */
export type Artwork = (request: AddressRequest) => Promise<AddressAnswer>;
