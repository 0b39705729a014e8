// What the window is told about the application after every change.

import type { ConnectionView } from "./connection-view";

/** A draft that waits on disk, to be opened again. */
export type RecoveryItem = {
  /** The id of the open file that wrote it. */
  id: string;
  name: string;
  /** Milliseconds since 1970. */
  updated: number;
};

export const modules = [
  "documents",
  "spreadsheets",
  "files",
  "photos",
  "music",
  "video",
  "tasks",
  "calendar",
  "contacts",
  "mail",
] as const;

type ModuleName = (typeof modules)[number];

export type ZezavavStatus = {
  version: string;
  /** The absolute path of the folder with the user's files. */
  workspace: string;
  connection: ConnectionView;
  /** Newest first. */
  recovery: RecoveryItem[];
  /** The text of a PDF is being read. */
  pdfImporting: boolean;
  fullScreen: boolean;
  modules: readonly ModuleName[];
};
