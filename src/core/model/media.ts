// Music and video as the players see them: local files and items of the user's server.

export type MediaKind = "music" | "video";

/** One row of a play queue. */
export type QueueRow = {
  /** Those of the server begin with "server-". */
  id: string;
  name: string;
  /** In bytes. */
  size: number;
  /** A private address. */
  url: string;
  /** How a prepared server item is played. Anything else is one file. */
  format?: "hls" | "file" | undefined;
  /** Only for local files. */
  mime?: string | undefined;
} & Partial<Omit<MediaRow, "id" | "name" | "size">>;

/** One track or video of the server. Missing texts are empty, missing numbers 0. */
export type MediaRow = {
  id: string;
  itemId: string;
  source: string;
  kind: MediaKind;
  name: string;
  artist: string;
  album: string;
  show: string;
  showId: string;
  description: string;
  season: number;
  episode: number;
  /** In bytes. */
  size: number;
  /** In seconds, as `position`, where watching stopped. */
  duration: number;
  position: number;
  remote: true;
  playbackReady: boolean;
  /** A private address. */
  artwork?: string | undefined;
};

export type MediaPage = { rows: MediaRow[]; more: boolean; nextOffset: number; total?: number };

export type MediaSearch = {
  offset?: number;
  category?: string;
  q?: string;
  show?: string;
};

/** The playlists saved on this computer, and what keeps them from being saved. */
export type SavedPlaylists = { playlists: PlaylistEntry[]; warning: string };

export type PlaylistEntry = { id: string; name: string; count?: number | undefined };

/** A playlist of the server, and whether it holds the item that was asked about. */
export type PlaylistMembership = { id: string; name: string; included: boolean };

export type VideoPlayback = {
  id: string;
  /** In seconds. */
  time?: number;
  playing?: boolean;
  /** Go on to the next video when one ends. */
  advance?: boolean;
  /** Begin again after the last one. */
  repeat?: boolean;
  /** Bring the window to the front. */
  activate?: boolean;
};

/** The video window, whether it is open or not. */
export type VideoWindowState = {
  open: boolean;
  /** The item shown; absent before the first one. */
  id?: string | null | undefined;
  /** In seconds. */
  time: number;
  playing: boolean;
  advance: boolean;
  repeat: boolean;
  /** The video queue. */
  rows: QueueRow[];
};
