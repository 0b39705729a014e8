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
import { needed, type Handlers } from "./handlers";

const nameOf = (kind: MediaKind) => (kind === "video" ? "Videos" : "Music");
const localOf = ({ services }: Zezavav, kind: MediaKind) => needed(services.media, nameOf(kind));
const serverOf = ({ services }: Zezavav) =>
  needed(services.serverMedia, "Music and videos of your server");
const playerOf = ({ services }: Zezavav) => needed(services.detachedVideo, "The video window");
const contentOf = ({ services }: Zezavav, part = "Photos") => needed(services.contentLibrary, part);

export const mediaCommands: Handlers<MediaCommands> = {
  mediaList(zezavav, { kind }) {
    localOf(zezavav, kind);
    return playbackLibrary(zezavav).list(kind);
  },

  async mediaOpen(zezavav, { kind }) {
    if (kind !== "music" && kind !== "video") throw new Error("Choose Music or Video.");
    const media = localOf(zezavav, kind);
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
    const playing = detachedVideo?.state();
    if (kind === "video" && playing?.open && !rows.some((row) => row.id === playing.id))
      await detachedVideo?.close();
    useLocalQueue(zezavav, kind);
    return rows;
  },

  async mediaClear(zezavav, { kind }) {
    const media = localOf(zezavav, kind);
    await closeVideoWindow(zezavav, kind);
    return zezavav.serverMode[kind] ? serverOf(zezavav).clear(kind) : media.clear(kind);
  },

  mediaPrepare: (zezavav, { id, capabilities }) =>
    playbackLibrary(zezavav).prepare(id, capabilities),

  mediaProgress(zezavav, { id, time, duration, active }) {
    if (!isServerItem(id)) return true;
    return serverOf(zezavav).progress(id, { time, duration, active });
  },

  mediaPlaylists: (zezavav, { kind }) => localOf(zezavav, kind).savedPlaylists(kind),

  mediaPlaylistSave(zezavav, { kind, name }) {
    if (zezavav.serverMode[kind])
      throw new Error("This queue is from the server. Save local files as a local playlist.");
    return localOf(zezavav, kind).savePlaylist(kind, name);
  },

  async mediaPlaylistLoad(zezavav, { kind, id }) {
    const media = localOf(zezavav, kind);
    const rows = media.loadPlaylist(kind, id);
    await closeVideoWindow(zezavav, kind);
    useLocalQueue(zezavav, kind);
    return rows;
  },

  serverMediaBrowse: (zezavav, { kind, ...search }) => serverOf(zezavav).browse(kind, search),
  serverMediaPlaylists: (zezavav, { kind }) => serverOf(zezavav).playlists(kind),
  serverMediaQueue: (zezavav, { kind, ids }) =>
    useServerQueue(zezavav, kind, () => serverOf(zezavav).queue(kind, ids)),
  serverMediaPlaylistQueue: (zezavav, { kind, id }) =>
    useServerQueue(zezavav, kind, () => serverOf(zezavav).playlistQueue(kind, id)),
  serverPlaylistCreate: (zezavav, { kind, name }) => serverOf(zezavav).playlistCreate(kind, name),
  serverPlaylistMembership: (zezavav, { kind, id, ...options }) =>
    serverOf(zezavav).playlistMembership(kind, id, options),
  serverPlaylistSet: (zezavav, { kind, id, playlist, included, ...options }) =>
    serverOf(zezavav).playlistSet(kind, id, playlist, included, options),
  serverVideoOffer: (zezavav, { id }) => serverOf(zezavav).videoOffer(id),

  videoWindowState: (zezavav) => playerOf(zezavav).state(),
  videoOptions: (zezavav, options) => playerOf(zezavav).configure(options),
  videoPopout: (zezavav, playback) => playerOf(zezavav).open(playback),
  videoFocus: (zezavav) => playerOf(zezavav).focus(),

  contentBrowse: (zezavav, { kind, ...search }) =>
    contentOf(zezavav, "Files and photos of your server").browse(kind, search),
  photosLocal: (zezavav, page) => contentOf(zezavav).localPhotos(page),
  photoOpen: (zezavav, { key }) => contentOf(zezavav).photo(key),
  photoThumbnail: (zezavav, { key }) => contentOf(zezavav).thumbnail(key),

  async photosImport(zezavav) {
    const photos = contentOf(zezavav);
    const files = await chooseFiles(zezavav, "Copy photos to your Tamwick Photos folder", {
      name: "Photos",
      extensions: ["png", "jpg", "jpeg"],
    });
    return files ? photos.importPhotos(files) : null;
  },

  async contentDownload(zezavav, { key }) {
    const content = contentOf(zezavav, "Files of your server");
    return saveDownload(zezavav, await content.download(key), "Downloads");
  },

  async photoSave(zezavav, { id }) {
    return saveDownload(zezavav, await contentOf(zezavav).photoDownload(id), "Photos");
  },
};

/** The local queue holds what was chosen by now: a choice that fails costs no other queue. */
export function useLocalQueue({ serverMode, services }: Zezavav, kind: MediaKind) {
  services.serverMedia?.clear(kind);
  serverMode[kind] = false;
}

/** Only a queue that was built takes the place of the local one. */
async function useServerQueue(
  zezavav: Zezavav,
  kind: MediaKind,
  build: () => QueueRow[] | Promise<QueueRow[]>,
): Promise<QueueRow[]> {
  serverOf(zezavav);
  await closeVideoWindow(zezavav, kind);
  const rows = await build();
  zezavav.serverMode[kind] = true;
  return rows;
}

async function closeVideoWindow({ services }: Zezavav, kind: MediaKind) {
  if (kind === "video") await services.detachedVideo?.close();
}

async function saveDownload(zezavav: Zezavav, download: ContentDownload, folder: string) {
  const target = await chooseTarget(zezavav, {
    title: "Save a local copy",
    path: path.join(zezavav.store.workspace, folder, download.name),
  });
  return target ? contentOf(zezavav).save(download, target) : null;
}
