// Every command that the page may send to the main process, with what it takes
// and what it answers. The page's `request`, the bridge's allow-list and the
// dispatcher are all made from this one map.

import type { ConnectionSettings, ConnectionView } from "../model/connection-view";
import type { ContentPage, ContentRow, ContentSearch, PhotoView } from "../model/content";
import type { DocumentKind, DocumentModel } from "../model/document-model";
import type { DocumentView, FileVersion } from "../model/document-session";
import type { DelimitedFormat } from "../model/export-formats";
import type {
  VbaInspectResult,
  MacroOutcome,
  MacroRun,
  VbaRunReply,
  MacroSource,
  VbaModuleSource,
} from "../model/macro";
import type {
  AttachmentView,
  MailDraftEdit,
  MailDraftView,
  MailMessage,
  MailView,
} from "../model/mail";
import type {
  MediaKind,
  MediaPage,
  MediaSearch,
  PlaylistEntry,
  PlaylistMembership,
  QueueRow,
  SavedPlaylists,
  VideoPlayback,
  VideoWindowState,
} from "../model/media";
import type {
  CalendarDeleteOptions,
  CalendarDeletePreview,
  ConflictChoice,
  FormInWork,
  OrganizerItem,
  OrganizerKind,
  OrganizerSync,
  OrganizerView,
  WorkSettings,
} from "../model/organizer";
import type { Task, TaskEdit } from "../model/task";
import type { TemplateList } from "../model/template";
import type {
  FolderEntry,
  TrashList,
  WorkspaceActionRequest,
  WorkspaceActionResult,
  WorkspaceListRequest,
  WorkspaceListing,
} from "../model/workspace-files";
import type { ZezavavStatus } from "../model/zezavav-status";

type Command<Payload, Result> = { payload: Payload; result: Result };

/** A command that takes nothing. */
export type Nothing = { readonly [name in never]: never };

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
  /**
   * `unfinished` marks a model with input that isn't entered yet. When such input was given
   * up, it comes without a model.
   */
  draft: Command<{ id: string; model?: DocumentModel; unfinished?: boolean }, { dirty: boolean }>;
  closeDocument: Command<{ id: string; keepRecovery?: boolean; discardChanges?: boolean }, true>;
  recover: Command<{ id: string }, DocumentView>;
};

/** A file that the system or a second start handed over, opened in the place for its kind. */
export type ShellFile =
  | { kind: "documents" | "spreadsheets"; session: DocumentView | null }
  | { kind: "photos"; row: ContentRow }
  | { kind: MediaKind; rows: QueueRow[]; id: string }
  | { error: string };

export type ExportCommands = {
  exportDocument: Command<Open & { format: string }, Written>;
  exportSpreadsheet: Command<Open & { format: string; options?: { sheetIndex?: number } }, Written>;
  exportDelimited: Command<Open & { format: DelimitedFormat; options?: DelimitedOptions }, Written>;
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

/** The file that was written. */
export type PdfExportResult = { path: string; bytes: number; sha256: string };

export type PrintResult = { previewOpened: true } | PdfExportResult | null;

export type Picture = {
  width: number;
  height: number;
  type: "png" | "jpg";
  /** The picture's bytes as a data address. */
  src: string;
};

export type WorkspaceCommands = {
  files: Command<{ path?: string }, FolderEntry[]>;
  workspaceList: Command<WorkspaceListRequest, WorkspaceListing>;
  workspaceAction: Command<WorkspaceActionRequest, WorkspaceActionResult>;
  workspaceTrash: Command<Nothing, TrashList>;
  workspaceVersions: Command<{ path: string }, FileVersion[]>;
  tasks: Command<Nothing, Task[]>;
  taskSave: Command<TaskEdit, Task[]>;
  taskArchive: Command<TaskEdit, Task[]>;
  connectionSave: Command<Partial<ConnectionSettings>, ConnectionView>;
  pair: Command<{ code: string }, ConnectionView>;
  sync: Command<Nothing, { scheduled: boolean }>;
  disconnect: Command<Nothing, ConnectionView>;
};

export type OrganizerCommands = {
  organizerView: Command<{ kind: OrganizerKind }, OrganizerView>;
  calendarDeletePreview: Command<{ options: CalendarDeleteOptions }, CalendarDeletePreview>;
  /** Answers how many items were deleted. */
  calendarDeleteConfirm: Command<{ token: string }, number>;
  /**
   * `value` holds the id and only the fields that the user changed, `shown` the item as the
   * form showed it: so another computer's edit of other fields stays, and one of the same
   * field becomes a conflict.
   */
  organizerSave: Command<
    {
      kind: OrganizerKind;
      value: Partial<OrganizerItem>;
      shown?: OrganizerItem;
      remove?: boolean;
      /** Under which its form was opened; else the current one. */
      account?: string | undefined;
    },
    OrganizerItem
  >;
  /** What is being written outlives the application. With nothing, it was saved or given up. */
  organizerKeepForm: Command<
    { kind: OrganizerKind; account: string; form: FormInWork | null },
    void
  >;
  organizerKeptForm: Command<{ kind: OrganizerKind }, FormInWork | null>;
  organizerSync: Command<Nothing, OrganizerSync>;
  organizerResolve: Command<{ operationId: string; choice: ConflictChoice }, true>;
  deleteProviderTask: Command<{ id: string }, void>;
  workSettings: Command<Nothing, WorkSettings>;
  saveWorkSettings: Command<WorkSettings, WorkSettings>;
  mailView: Command<{ folder: string }, MailView>;
  mailRefresh: Command<{ folder: string; automatic?: boolean }, MailView>;
  mailMore: Command<{ folder: string }, MailView>;
  mailMessage: Command<{ id: string }, MailMessage>;
  moveMail: Command<{ id: string; folder: "inbox" | "spam" }, void>;
  /** From the address of each remote picture to a private one. */
  mailImages: Command<{ id: string }, Record<string, string>>;
  mailImagePreference: Command<{ enabled: boolean }, boolean>;
  mailDraft: Command<{ value: MailDraftEdit; queue?: boolean }, MailDraftView>;
  /** Empty when the user cancelled. */
  mailAttachments: Command<Nothing, AttachmentView[]>;
  mailAttachmentRelease: Command<{ ids: string[] }, true>;
  mailAttachmentSave: Command<{ id: string; attachment: string; name?: string }, Written>;
};

export type MediaCommands = {
  mediaList: Command<{ kind: MediaKind }, QueueRow[]>;
  mediaOpen: Command<{ kind: MediaKind }, QueueRow[] | null>;
  mediaClear: Command<{ kind: MediaKind }, QueueRow[]>;
  mediaPrepare: Command<{ id: string; capabilities?: unknown }, QueueRow | undefined>;
  mediaProgress: Command<
    { id: string; time: number; duration: number; active: boolean },
    true | void
  >;
  mediaPlaylists: Command<{ kind: MediaKind }, SavedPlaylists>;
  mediaPlaylistSave: Command<{ kind: MediaKind; name: string }, SavedPlaylists>;
  mediaPlaylistLoad: Command<{ kind: MediaKind; id: string }, QueueRow[]>;
  serverMediaBrowse: Command<{ kind: MediaKind } & MediaSearch, MediaPage>;
  serverMediaPlaylists: Command<{ kind: MediaKind }, PlaylistEntry[]>;
  serverMediaQueue: Command<{ kind: MediaKind; ids: string[] }, QueueRow[]>;
  serverMediaPlaylistQueue: Command<{ kind: MediaKind; id: string }, QueueRow[]>;
  serverPlaylistCreate: Command<{ kind: MediaKind; name: string }, unknown>;
  serverPlaylistMembership: Command<
    { kind: MediaKind; id: string; wholeShow?: boolean },
    PlaylistMembership[]
  >;
  serverPlaylistSet: Command<
    { kind: MediaKind; id: string; playlist: string; included: boolean; wholeShow?: boolean },
    unknown
  >;
  /** What the server could play; `null` while nothing is ready. */
  serverVideoOffer: Command<{ id: string }, Record<string, unknown> | null>;
  videoWindowState: Command<Nothing, VideoWindowState>;
  videoOptions: Command<{ advance?: boolean; repeat?: boolean }, VideoWindowState>;
  videoPopout: Command<VideoPlayback, VideoWindowState>;
  videoFocus: Command<Nothing, VideoWindowState>;
  contentBrowse: Command<{ kind: "files" | "photos" } & ContentSearch, ContentPage>;
  contentDownload: Command<{ key: string }, Written>;
  photosLocal: Command<{ offset?: number }, ContentPage>;
  photosImport: Command<Nothing, ContentPage | null>;
  photoOpen: Command<{ key: string }, PhotoView>;
  photoThumbnail: Command<{ key: string }, { url: string }>;
  photoSave: Command<{ id: string }, Written>;
};

export type TemplateCommands = {
  templates: Command<Nothing, TemplateList>;
  newTemplate: Command<{ id: string }, DocumentView>;
  /** Answers the id of the new template. */
  saveTemplate: Command<Open & { name: string }, string>;
  exportTemplate: Command<Open & { name?: string }, Written>;
};

export type MacroCommands = {
  vbaInspect: Command<{ id: string } & MacroSource, VbaInspectResult>;
  /** What was typed in the panel and is in no file yet. Inspections give it back. */
  vbaKeepTyped: Command<{ id: string; typed: object | null }, void>;
  vbaRun: Command<{ id: string } & MacroRun, VbaRunReply>;
  vbaApply: Command<{ id: string; token: string }, DocumentView & { macro: MacroOutcome }>;
  vbaCancel: Command<{ id: string }, true>;
  vbaReset: Command<{ id: string }, true>;
  vbaImport: Command<Nothing, { source: string } | null>;
  vbaExport: Command<{ source: string; type?: "standard" | "class"; moduleName?: string }, Written>;
  vbaProjectImport: Command<Nothing, { modules: VbaModuleSource[] } | null>;
  vbaProjectSaveCopy: Command<
    { id: string; changes: unknown[]; model?: DocumentModel },
    DocumentView | null
  >;
};

/** For text anywhere in the window. */
export type TextCommands = {
  /** As by its key, with all formats of the system's clipboard. */
  clipboard: Command<{ key: "cut" | "copy" | "paste" }, true>;
  /** Whether the system has a dictionary of any of the user's languages. */
  canCheckSpelling: Command<Nothing, boolean>;
  /** What a wrong word could be, the likeliest first. `null` when the word is right. */
  spellings: Command<{ word: string }, string[] | null>;
  wrongWords: Command<{ words: string[] }, string[]>;
};

export type Commands = DocumentCommands &
  TextCommands &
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
  clipboard: true,
  canCheckSpelling: true,
  spellings: true,
  wrongWords: true,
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
  workspaceVersions: true,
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
  organizerKeepForm: true,
  organizerKeptForm: true,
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
  vbaKeepTyped: true,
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
