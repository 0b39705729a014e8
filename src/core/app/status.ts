// The status that the window gets after every change.

import { sameValue } from "../model/same-value";
import { modules, type ZezavavStatus } from "../model/zezavav-status";
import { isServerItem } from "./playback-library";
import type { Zezavav } from "./zezavav";

export function status({ version, store, services, window }: Zezavav): ZezavavStatus {
  return {
    version,
    workspace: store.workspace,
    connection: services.connection.view(),
    recovery: store.recovery(),
    changedOutside: store.changedOutside(),
    pdfImporting: services.pdfImport.active,
    fullScreen: window.isFullScreen,
    modules,
  };
}

/** Tells the window if others have changed an open file by now, or have taken that back. */
export function lookOutside(zezavav: Zezavav): void {
  const { store } = zezavav;
  const before = store.changedOutside();
  store
    .lookOutside()
    .then(() => {
      if (!sameValue(before, store.changedOutside())) broadcast(zezavav);
    })
    .catch(console.error);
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
