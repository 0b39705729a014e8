// The status that the window gets after every change.

import { modules, type ZezavavStatus } from "../model/zezavav-status";
import { isServerItem } from "./playback-library";
import type { Zezavav } from "./zezavav";

export function status({ version, store, services, window }: Zezavav): ZezavavStatus {
  return {
    version,
    workspace: store.workspace,
    connection: services.connection.view(),
    recovery: store.recovery(),
    pdfImporting: services.pdfImport.active,
    fullScreen: window.isFullScreen,
    modules,
  };
}

/** Also tells the services whose work belongs to one account which account that is now. */
export function broadcast(zezavav: Zezavav): void {
  const { attachments, connection, organizer } = zezavav.services;
  attachments.bind(organizer.context());
  if (connection.generation !== zezavav.queueGeneration) {
    zezavav.queueGeneration = connection.generation;
    dropServerQueues(zezavav);
  }
  if (zezavav.window.isOpen) zezavav.window.send("zezavav:status", status(zezavav));
}

/** What is queued on this computer shows again. */
function dropServerQueues({ serverMode, services }: Zezavav) {
  const { detachedVideo, serverMedia } = services;
  if (isServerItem(detachedVideo.state().id)) void detachedVideo.close();
  serverMedia.context();
  Object.assign(serverMode, { music: false, video: false });
}
