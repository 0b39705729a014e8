// The status that the window gets after every change.

import type { ConnectionView } from "../model/connection-view";
import { modules, type ZezavavStatus } from "../model/zezavav-status";
import { isServerItem } from "./playback-library";
import type { Zezavav } from "./zezavav";

export function status({ version, store, services, window }: Zezavav): ZezavavStatus {
  return {
    version,
    workspace: store.workspace,
    connection: services.connection?.view() ?? newConnection(store.workspace),
    recovery: store.recovery(),
    pdfImporting: services.pdfImport?.active ?? false,
    fullScreen: window.isFullScreen,
    modules,
  };
}

/** Also tells the services whose work belongs to one account which account that is now. */
export function broadcast(zezavav: Zezavav): void {
  const { attachments, connection, organizer } = zezavav.services;
  if (organizer) attachments?.bind(organizer.context());
  if (connection && connection.generation !== zezavav.queueGeneration) {
    zezavav.queueGeneration = connection.generation;
    dropServerQueues(zezavav);
  }
  if (zezavav.window.isOpen) zezavav.window.send("zezavav:status", status(zezavav));
}

/** What is queued on this computer shows again. */
function dropServerQueues({ serverMode, services }: Zezavav) {
  const { detachedVideo, serverMedia } = services;
  if (detachedVideo && isServerItem(detachedVideo.state().id)) void detachedVideo.close();
  serverMedia?.context();
  Object.assign(serverMode, { music: false, video: false });
}

/** A new installation: no server, nothing paired. */
function newConnection(workspace: string): ConnectionView {
  return {
    origin: "",
    localAddress: "",
    networkPolicy: "home",
    remoteFolder: "Tamwick Zezavav",
    workspace,
    selections: [{ path: "", mode: "two-way" }],
    generation: 0,
    paired: false,
    libraryAccess: false,
    pendingMove: null,
    status: { state: "local", message: "Files are saved on this computer.", lastSync: null },
    homeAvailable: false,
  };
}
