// The screens that the window hosts, and what it gives each of them. Their code
// loads soon after the start.

import type { ComponentType } from "react";
import type { ZezavavStatus } from "../../../../core/model/zezavav-status";
import type { Report } from "../../../look/window-notice";
import type { DocumentKind, TextModel } from "../../../../core/model/document-model";
import type {
  DocumentEditorProps,
  EditorProps,
  Flush,
  SpreadsheetEditorProps,
} from "../../editor-props";
import type { ShellMedia, ShellPhoto } from "../app-window";
import { onDemand } from "../on-demand";

export type FilesLocation = {
  /** Below the workspace, separated by "/". */
  folder: string;
  cursor: string | null;
  /** The cursors of the pages before this one. */
  history: (string | null)[];
};

/** What is called before the window closes. It fails while something would get lost. */
type RegistersFlush = { registerFlush: (flush: Flush | null) => void };

type Reports = { report: Report };

/** Raised with each change of the connection. What an older one gave is void. */
type Generation = { connectionGeneration: ZezavavStatus["connection"]["generation"] };

export type HostedScreens = {
  DocumentEditor: ComponentType<DocumentEditorProps>;
  SpreadsheetEditor: ComponentType<SpreadsheetEditorProps>;
  TextEditor: ComponentType<EditorProps<TextModel>>;
  FilesPanel: ComponentType<{
    initialLocation: FilesLocation;
    onLocationChange: (location: FilesLocation) => void;
    onOpen: (path: string) => void;
  }>;
  LibraryBrowser: ComponentType<
    { kind: "files" | "photos"; serverAvailable?: boolean } & Generation & Reports
  >;
  MediaPlayer: ComponentType<
    {
      kind: "music" | "video";
      shellSelection: ShellMedia | null;
    } & Generation &
      Reports
  >;
  OrganizerPanel: ComponentType<
    { kind: "tasks" | "calendar" | "contacts" } & RegistersFlush & Reports
  >;
  MailPanel: ComponentType<RegistersFlush & Generation & Reports>;
  PhotoViewer: ComponentType<
    { rows: ShellPhoto[]; initialKey: string; onClose: () => void } & Reports
  >;
};

const editors = {
  document: onDemand(async () => (await import("../../document/document-editor")).DocumentEditor),
  workbook: onDemand(
    async () => (await import("../../spreadsheet/spreadsheet-editor")).SpreadsheetEditor,
  ),
  text: onDemand(async () => (await import("../../text/text-editor")).TextEditor),
};

/** From then on, a file of this kind takes keys as soon as it is in front. */
export async function loadEditor(kind: DocumentKind): Promise<void> {
  await editors[kind].load().catch(() => {}); // its place in the window tells of the failure
}

export const hostedScreens: HostedScreens = {
  DocumentEditor: editors.document,
  SpreadsheetEditor: editors.workbook,
  TextEditor: editors.text,
  FilesPanel: onDemand(async () => (await import("../../../library/files/files-panel")).FilesPanel),
  MailPanel: onDemand(async () => (await import("../../../library/mail/mail-panel")).MailPanel),
  LibraryBrowser: onDemand(
    async () => (await import("../../../library/photos/library-browser")).LibraryBrowser,
  ),
  PhotoViewer: onDemand(
    async () => (await import("../../../library/photos/photo-viewer")).PhotoViewer,
  ),
  MediaPlayer: onDemand(
    async () => (await import("../../../library/media/media-player")).MediaPlayer,
  ),
  OrganizerPanel: onDemand(
    async () => (await import("../../../library/organizer/organizer-panel")).OrganizerPanel,
  ),
};
