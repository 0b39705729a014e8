// The local and the server's play queues as one library, for the players and the
// video window.

import type { PlaybackLibrary } from "../services/media";
import type { Services } from "../services/services";
import type { Zezavav } from "./zezavav";

export const isServerItem = (id: unknown) => String(id).startsWith("server-");

export function playbackLibrary({
  serverMode,
  services,
}: Pick<Zezavav, "serverMode"> & {
  services: Pick<Services, "media" | "serverMedia">;
}): PlaybackLibrary {
  return {
    list: (kind) => (serverMode[kind] ? services.serverMedia : services.media).list(kind),
    async prepare(id, capabilities) {
      if (isServerItem(id)) return services.serverMedia.prepare(id, capabilities);
      const { media } = services;
      return [...media.list("video"), ...media.list("music")].find((row) => row.id === id);
    },
    async progress(id, { time, playing, duration }) {
      await services.serverMedia.progress(id, { time, active: playing, duration });
    },
  };
}
