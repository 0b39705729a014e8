// Every command that the page may send to the main process, with what it takes
// and what it answers. The page's `request`, the bridge's allow-list and the
// dispatcher are all made from this one map.

import type { DocumentKind, DocumentModel, TextModel } from "../model/document-model";
import type { ConnectionSettings, ConnectionView } from "../model/connection-view";
import type { DocumentView, FileVersion } from "../model/document-session";
import type { ZezavavStatus } from "../model/zezavav-status";

type Command<Payload, Result> = { payload: Payload; result: Result };

/** A command that takes nothing. */
type Nothing = { readonly [name in never]: never };

/** An open file with its latest model. */
type Open = { id: string; model: DocumentModel };

/** A copy that was written, or `null` when the user cancelled. */
type Written = { path: string } | null;

export type DocumentCommands = {
  state: Command<Nothing, ZezavavStatus>;
  /** Answers whether the window is in full screen now. */
  fullscreen: Command<{ enabled: boolean }, { enabled: boolean }>;
  new: Command<{ kind: DocumentKind }, DocumentView>;
  /** `null` when the user cancelled. */
  open: Command<{ kind?: DocumentKind }, DocumentView | null>;
  /** The path lies below the workspace and is separated by "/". */
  openWorkspace: Command<{ path: string }, DocumentView | null>;
  /** `null` when no handed-over file waits. */
  nextShellFile: Command<Nothing, ShellFile | null>;
  /** Whether an import was running. */
  pdfCancel: Command<Nothing, boolean>;
  fileVersions: Command<{ id: string }, FileVersion[]>;
  fileVersionOpen: Command<{ id: string; version: string }, DocumentView>;
  validate: Command<{ id?: string; model: DocumentModel }, true>;
  /** `null` when the user cancelled. */
  save: Command<Open & { saveAs?: boolean }, DocumentView | null>;
  draft: Command<Open, { dirty: true }>;
  closeDocument: Command<{ id: string; keepRecovery?: boolean; discardChanges?: boolean }, true>;
  recover: Command<{ id: string }, DocumentView>;
};

/** A file that the system or a second start handed over, opened in the place for its kind. */
export type ShellFile =
  | { kind: "documents" | "spreadsheets"; session: DocumentView | null }
  | { kind: "photos"; row: unknown }
  | { kind: "music" | "video"; rows: unknown[]; id: string }
  | { error: string };

export type ExportCommands = {
  exportDocument: Command<Open & { format: string }, Written>;
  exportSpreadsheet: Command<Open & { format: string; options?: { sheetIndex?: number } }, Written>;
  exportDelimited: Command<
    Open & { format: "csv" | "tsv" | "txt"; options?: DelimitedOptions },
    Written
  >;
  print: Command<Open & { mode: "preview" | "pdf" | "print"; options?: PrintOptions }, PrintResult>;
  mailMerge: Command<Open, DocumentView[] | null>;
  picture: Command<Nothing, Picture | null>;
  externalLink: Command<{ url: string }, true>;
  website: Command<Nothing, true>;
  feedback: Command<Nothing, true>;
};

export type DelimitedOptions = {
  sheetIndex?: number;
  range?: string;
  visibleOnly?: boolean;
  protectFormulas?: boolean;
  /** Begin with a byte-order mark. */
  bom?: boolean;
};

export type PrintOptions = {
  sheetIndex?: number;
  range?: string;
  paper?: string;
  landscape?: boolean;
  gridlines?: boolean;
};

export type PrintResult =
  | { previewOpened: true }
  | { path: string; bytes: number; sha256: string }
  | { printed: true }
  | { cancelled: true }
  | null;

export type Picture = {
  width: number;
  height: number;
  type: "png" | "jpg";
  /** The picture's bytes as a data address. */
  src: string;
};

export type WorkspaceCommands = {
  files: Command<{ path?: string }, FolderEntry[]>;
  workspaceList: Command<Record<string, unknown>, unknown>;
  workspaceAction: Command<WorkspaceAction, unknown>;
  workspaceTrash: Command<Nothing, { items: TrashEntry[]; issues: string[] }>;
  tasks: Command<Nothing, Task[]>;
  taskSave: Command<TaskEdit, Task[]>;
  taskArchive: Command<TaskEdit, Task[]>;
  connectionSave: Command<Partial<ConnectionSettings>, ConnectionView>;
  pair: Command<{ code: string }, ConnectionView>;
  sync: Command<Nothing, { scheduled: boolean }>;
  disconnect: Command<Nothing, ConnectionView>;
};

export type FolderEntry = {
  name: string;
  /** Below the workspace, separated by "/". */
  path: string;
  directory: boolean;
  /** In bytes; 0 for folders. */
  size: number;
};

export type WorkspaceAction = {
  kind: "rename" | "move" | "trash" | "restore" | "copy" | "mkdir";
  source?: string;
  selection?: unknown;
  folder?: string;
  name?: string;
  trashId?: string;
};

export type TrashEntry = {
  id: string;
  name: string;
  original: string;
  directory: boolean;
  /** Milliseconds since 1970. */
  created: number;
  incomplete: boolean;
};

export type Task = {
  id: string;
  title: string;
  done: boolean;
  archived: boolean;
  /** Raised with each write, so that an edit of an older state is noticed. */
  revision: number;
  /** Milliseconds since 1970. */
  updated: number;
};

/** Without an id it is a new task. What is left out stays as it was. */
export type TaskEdit = { id?: string; revision?: number; title?: string; done?: boolean };

export type OrganizerCommands = {
  organizerView: Command<{ kind: string }, unknown>;
  calendarDeletePreview: Command<{ options: Record<string, unknown> }, unknown>;
  calendarDeleteConfirm: Command<{ token: string }, number>;
  organizerSave: Command<{ kind: string; value: unknown; remove?: boolean }, unknown>;
  organizerSync: Command<Nothing, unknown>;
  organizerResolve: Command<{ operationId: string; choice: "server" | "copy" }, true>;
  deleteProviderTask: Command<{ id: string }, undefined>;
  workSettings: Command<Nothing, unknown>;
  saveWorkSettings: Command<Record<string, unknown>, unknown>;
  mailView: Command<{ folder: string }, unknown>;
  mailRefresh: Command<{ folder: string; automatic?: boolean }, unknown>;
  mailMore: Command<{ folder: string }, unknown>;
  mailMessage: Command<{ id: string }, unknown>;
  moveMail: Command<{ id: string; folder: "inbox" | "spam" }, undefined>;
  /** From each remote picture's address to a private one. */
  mailImages: Command<{ id: string }, Record<string, string>>;
  mailImagePreference: Command<{ enabled: boolean }, unknown>;
  mailDraft: Command<{ value: Record<string, unknown>; queue?: boolean }, unknown>;
  mailAttachments: Command<Nothing, StagedAttachment[]>;
  mailAttachmentRelease: Command<{ ids: string[] }, true>;
  mailAttachmentSave: Command<{ id: string; attachment: string; name?: string }, Written>;
};

export type StagedAttachment = { id: string; name: string; size: number };

export type MediaKind = "music" | "video";

export type MediaCommands = {
  mediaList: Command<{ kind: MediaKind }, unknown[]>;
  mediaOpen: Command<{ kind: MediaKind }, unknown[] | null>;
  mediaClear: Command<{ kind: MediaKind }, unknown[]>;
  mediaPrepare: Command<{ id: string; capabilities?: unknown }, unknown>;
  mediaProgress: Command<
    { id: string; time: number; duration: number; active: boolean },
    true | undefined
  >;
  mediaPlaylists: Command<{ kind: MediaKind }, unknown>;
  mediaPlaylistSave: Command<{ kind: MediaKind; name: string }, unknown>;
  mediaPlaylistLoad: Command<{ kind: MediaKind; id: string }, unknown[]>;
  serverMediaBrowse: Command<{ kind: MediaKind } & Record<string, unknown>, unknown>;
  serverMediaPlaylists: Command<{ kind: MediaKind }, unknown[]>;
  serverMediaQueue: Command<{ kind: MediaKind; ids: string[] }, unknown[]>;
  serverMediaPlaylistQueue: Command<{ kind: MediaKind; id: string }, unknown[]>;
  serverPlaylistCreate: Command<{ kind: MediaKind; name: string }, unknown>;
  serverPlaylistMembership: Command<
    { kind: MediaKind; id: string; wholeShow?: boolean },
    unknown[]
  >;
  serverPlaylistSet: Command<
    { kind: MediaKind; id: string; playlist: string; included: boolean; wholeShow?: boolean },
    unknown
  >;
  serverVideoOffer: Command<{ id: string }, unknown>;
  videoWindowState: Command<Nothing, VideoWindowState>;
  videoOptions: Command<{ advance?: boolean; repeat?: boolean }, VideoWindowState>;
  videoPopout: Command<Record<string, unknown>, VideoWindowState>;
  videoFocus: Command<Nothing, VideoWindowState>;
  contentBrowse: Command<{ kind: "files" | "photos" } & Record<string, unknown>, unknown>;
  contentDownload: Command<{ key: string }, Written>;
  photosLocal: Command<{ offset?: number }, unknown>;
  photosImport: Command<Nothing, unknown>;
  photoOpen: Command<{ key: string }, unknown>;
  photoThumbnail: Command<{ key: string }, { url: string }>;
  photoSave: Command<{ id: string }, Written>;
};

/** The video window, whether it is open or not. */
export type VideoWindowState = {
  open: boolean;
  /** The item shown. Those of the server begin with "server-". */
  id: string;
  /** In seconds. */
  time: number;
  playing: boolean;
  advance: boolean;
  repeat: boolean;
  rows: unknown[];
};

export type TemplateCommands = {
  templates: Command<Nothing, { entries: TemplateEntry[]; warnings: number }>;
  newTemplate: Command<{ id: string }, DocumentView>;
  /** Answers the id of the new template. */
  saveTemplate: Command<Open & { name: string }, string>;
  exportTemplate: Command<Open & { name?: string }, Written>;
};

export type TemplateEntry = {
  id: string;
  name: string;
  description: string;
  kind: Exclude<DocumentKind, TextModel["kind"]>;
  source: string;
};

export type MacroCommands = {
  vbaInspect: Command<{ id: string } & Record<string, unknown>, unknown>;
  vbaRun: Command<{ id: string } & Record<string, unknown>, unknown>;
  vbaApply: Command<{ id: string; token: string }, DocumentView & { macro: unknown }>;
  vbaCancel: Command<{ id: string }, true>;
  vbaReset: Command<{ id: string }, true>;
  vbaImport: Command<Nothing, { source: string } | null>;
  vbaExport: Command<{ source: string; type?: string; moduleName?: string }, Written>;
  vbaProjectImport: Command<Nothing, { modules: VbaModuleSource[] } | null>;
  vbaProjectSaveCopy: Command<
    { id: string; changes: unknown; model?: DocumentModel },
    DocumentView | null
  >;
};

export type VbaModuleSource = { name: string; type: string; source: string };

export type Commands = DocumentCommands &
  ExportCommands &
  WorkspaceCommands &
  OrganizerCommands &
  MediaCommands &
  TemplateCommands &
  MacroCommands;

export type CommandName = keyof Commands;
export type CommandPayload<Name extends CommandName> = Commands[Name]["payload"];
export type CommandResult<Name extends CommandName> = Commands[Name]["result"];

// Written as a record, so that the compiler misses a forgotten name.
const names: Record<CommandName, true> = {
  state: true,
  fullscreen: true,
  new: true,
  open: true,
  openWorkspace: true,
  nextShellFile: true,
  pdfCancel: true,
  fileVersions: true,
  fileVersionOpen: true,
  validate: true,
  save: true,
  draft: true,
  closeDocument: true,
  recover: true,
  exportDocument: true,
  exportSpreadsheet: true,
  exportDelimited: true,
  print: true,
  mailMerge: true,
  picture: true,
  externalLink: true,
  website: true,
  feedback: true,
  files: true,
  workspaceList: true,
  workspaceAction: true,
  workspaceTrash: true,
  tasks: true,
  taskSave: true,
  taskArchive: true,
  connectionSave: true,
  pair: true,
  sync: true,
  disconnect: true,
  organizerView: true,
  calendarDeletePreview: true,
  calendarDeleteConfirm: true,
  organizerSave: true,
  organizerSync: true,
  organizerResolve: true,
  deleteProviderTask: true,
  workSettings: true,
  saveWorkSettings: true,
  mailView: true,
  mailRefresh: true,
  mailMore: true,
  mailMessage: true,
  moveMail: true,
  mailImages: true,
  mailImagePreference: true,
  mailDraft: true,
  mailAttachments: true,
  mailAttachmentRelease: true,
  mailAttachmentSave: true,
  mediaList: true,
  mediaOpen: true,
  mediaClear: true,
  mediaPrepare: true,
  mediaProgress: true,
  mediaPlaylists: true,
  mediaPlaylistSave: true,
  mediaPlaylistLoad: true,
  serverMediaBrowse: true,
  serverMediaPlaylists: true,
  serverMediaQueue: true,
  serverMediaPlaylistQueue: true,
  serverPlaylistCreate: true,
  serverPlaylistMembership: true,
  serverPlaylistSet: true,
  serverVideoOffer: true,
  videoWindowState: true,
  videoOptions: true,
  videoPopout: true,
  videoFocus: true,
  contentBrowse: true,
  contentDownload: true,
  photosLocal: true,
  photosImport: true,
  photoOpen: true,
  photoThumbnail: true,
  photoSave: true,
  templates: true,
  newTemplate: true,
  saveTemplate: true,
  exportTemplate: true,
  vbaInspect: true,
  vbaRun: true,
  vbaApply: true,
  vbaCancel: true,
  vbaReset: true,
  vbaImport: true,
  vbaExport: true,
  vbaProjectImport: true,
  vbaProjectSaveCopy: true,
};

/** The allow-list. */
export const commands: ReadonlySet<string> = new Set(Object.keys(names));
