// Music, videos, photos and server files. Each kind's play queue is either local or
// the server's: what the other one left behind is cleared before the change.

import path from "node:path";
import { isServerItem, playbackLibrary } from "../app/playback-library";
import { extensionsOf } from "../app/shell-file-types";
import type { Zezavav } from "../app/zezavav";
import type { MediaCommands } from "../bridge/commands";
import type { MediaKind, QueueRow } from "../model/media";
import type { ContentDownload } from "../services/content";
import { chooseFiles } from "./chosen-files";
import { chooseTarget } from "./choose-target";
import type { Handlers } from "./handlers";

export const mediaCommands: Handlers<MediaCommands> = {
  mediaList(zezavav, { kind }) {
    return playbackLibrary(zezavav).list(kind);
  },

  async mediaOpen(zezavav, { kind }) {
    if (kind !== "music" && kind !== "video") throw new Error("Choose Music or Video.");
    const media = zezavav.services.media;
    const files = await chooseFiles(
      zezavav,
      kind === "music" ? "Open local music" : "Open local videos",
      {
        name: kind === "music" ? "Audio files" : "Video files",
        extensions: extensionsOf(kind),
      },
    );
    if (!files) return null;
    const rows = media.add(kind, files);
    const { detachedVideo } = zezavav.services;
    const playing = detachedVideo.state();
    if (kind === "video" && playing.open && !rows.some((row) => row.id === playing.id))
      await detachedVideo.close();
    useLocalQueue(zezavav, kind);
    return rows;
  },

  async mediaClear(zezavav, { kind }) {
    const media = zezavav.services.media;
    await closeVideoWindow(zezavav, kind);
    return zezavav.serverMode[kind] ? zezavav.services.serverMedia.clear(kind) : media.clear(kind);
  },

  mediaPrepare: (zezavav, { id, capabilities }) =>
    playbackLibrary(zezavav).prepare(id, capabilities),

  mediaProgress(zezavav, { id, time, duration, active }) {
    if (!isServerItem(id)) return true;
    return zezavav.services.serverMedia.progress(id, { time, duration, active });
  },

  mediaPlaylists: ({ services }, { kind }) => services.media.savedPlaylists(kind),

  mediaPlaylistSave(zezavav, { kind, name }) {
    if (zezavav.serverMode[kind])
      throw new Error("This queue is from the server. Save local files as a local playlist.");
    return zezavav.services.media.savePlaylist(kind, name);
  },

  async mediaPlaylistLoad(zezavav, { kind, id }) {
    const media = zezavav.services.media;
    const rows = media.loadPlaylist(kind, id);
    await closeVideoWindow(zezavav, kind);
    useLocalQueue(zezavav, kind);
    return rows;
  },

  serverMediaBrowse: ({ services }, { kind, ...search }) =>
    services.serverMedia.browse(kind, search),
  serverMediaPlaylists: ({ services }, { kind }) => services.serverMedia.playlists(kind),
  serverMediaQueue: (zezavav, { kind, ids }) =>
    useServerQueue(zezavav, kind, () => zezavav.services.serverMedia.queue(kind, ids)),
  serverMediaPlaylistQueue: (zezavav, { kind, id }) =>
    useServerQueue(zezavav, kind, () => zezavav.services.serverMedia.playlistQueue(kind, id)),
  serverPlaylistCreate: ({ services }, { kind, name }) =>
    services.serverMedia.playlistCreate(kind, name),
  serverPlaylistMembership: ({ services }, { kind, id, ...options }) =>
    services.serverMedia.playlistMembership(kind, id, options),
  serverPlaylistSet: ({ services }, { kind, id, playlist, included, ...options }) =>
    services.serverMedia.playlistSet(kind, id, playlist, included, options),
  serverVideoOffer: ({ services }, { id }) => services.serverMedia.videoOffer(id),

  videoWindowState: ({ services }) => services.detachedVideo.state(),
  videoOptions: ({ services }, options) => services.detachedVideo.configure(options),
  videoPopout: ({ services }, playback) => services.detachedVideo.open(playback),
  videoFocus: ({ services }) => services.detachedVideo.focus(),

  contentBrowse: ({ services }, { kind, ...search }) =>
    services.contentLibrary.browse(kind, search),
  photosLocal: ({ services }, page) => services.contentLibrary.localPhotos(page),
  photoOpen: ({ services }, { key }) => services.contentLibrary.photo(key),
  photoThumbnail: ({ services }, { key }) => services.contentLibrary.thumbnail(key),

  async photosImport(zezavav) {
    const photos = zezavav.services.contentLibrary;
    const files = await chooseFiles(zezavav, "Copy photos to your Tamwick Photos folder", {
      name: "Photos",
      extensions: ["png", "jpg", "jpeg"],
    });
    if (!files) return null;
    return photos.importPhotos(files);
  },

  async contentDownload(zezavav, { key }) {
    const content = zezavav.services.contentLibrary;
    return saveDownload(zezavav, await content.download(key), "Downloads");
  },

  async photoSave(zezavav, { id }) {
    return saveDownload(zezavav, await zezavav.services.contentLibrary.photoDownload(id), "Photos");
  },
};

/** The local queue holds what was chosen by now: a choice that fails costs no other queue. */
export function useLocalQueue({ serverMode, services }: Zezavav, kind: MediaKind) {
  services.serverMedia.clear(kind);
  serverMode[kind] = false;
}

/** Only a queue that was built takes the place of the local one. */
async function useServerQueue(
  zezavav: Zezavav,
  kind: MediaKind,
  build: () => QueueRow[] | Promise<QueueRow[]>,
): Promise<QueueRow[]> {
  await closeVideoWindow(zezavav, kind);
  const rows = await build();
  zezavav.serverMode[kind] = true;
  return rows;
}

async function closeVideoWindow({ services }: Zezavav, kind: MediaKind) {
  if (kind === "video") await services.detachedVideo.close();
}

async function saveDownload(zezavav: Zezavav, download: ContentDownload, folder: string) {
  const target = await chooseTarget(zezavav, {
    title: "Save a local copy",
    path: path.join(zezavav.store.workspace, folder, download.name),
  });
  if (!target) return null;
  return zezavav.services.contentLibrary.save(download, target);
}
