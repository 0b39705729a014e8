// Opens a file that the system or a second start handed over, in the place for its kind.

import { realpathSync } from "node:fs";
import { shellFileKind } from "../app/shell-file-types";
import type { Zezavav } from "../app/zezavav";
import type { ShellFile } from "../bridge/commands";
import type { MediaKind } from "../model/media";
import { useLocalQueue } from "./media-commands";
import { openLocal } from "./open-local";

export async function takeShellFile(zezavav: Zezavav, file: string): Promise<ShellFile> {
  const kind = shellFileKind(file)!;
  switch (kind) {
    case "photos":
      return { kind, row: zezavav.services.contentLibrary.selectLocalPhoto(file) };
    case "music":
    case "video":
      return queueMediaFile(zezavav, kind, file);
    case "documents":
    case "spreadsheets": {
      const preferredKind = kind === "spreadsheets" ? "workbook" : "document";
      return { kind, session: await openLocal(zezavav, file, { preferredKind }) };
    }
  }
}

async function queueMediaFile(zezavav: Zezavav, kind: MediaKind, file: string): Promise<ShellFile> {
  const { detachedVideo, media } = zezavav.services;
  const rows = media.add(kind, [file]);
  const realPath = realpathSync(file);
  const item = [...media.items.values()].find(
    (queued) => queued.kind === kind && queued.filename === realPath,
  );
  if (!item) throw new Error("Unable to open the selected file.");
  if (kind === "video" && detachedVideo.state().open) await detachedVideo.close();
  useLocalQueue(zezavav, kind);
  return { kind, rows, id: item.id };
}
