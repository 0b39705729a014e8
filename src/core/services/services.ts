// All that the core is given besides the store and the shell.

import type { OfficePackages } from "../store/contract";
import type { ContentLibrary, TemplateLibrary } from "./content";
import type {
  DelimitedText,
  DocumentConversions,
  DocumentTools,
  PictureTools,
  SpreadsheetConversions,
  WorkbookTools,
} from "./conversions";
import type { VbaController, VbaSourceFiles } from "./macros";
import type { Artwork, DetachedVideoPlayer, LocalMediaLibrary, ServerMediaLibrary } from "./media";
import type { AttachmentStaging, MailImages, OrganizerStore } from "./organizer";
import type { PdfTextController, Printing } from "./printing";
import type { ConnectionManager, WorkspaceActions, WorkspaceCatalog } from "./workspace";

export type Services = {
  attachments: AttachmentStaging;
  media: LocalMediaLibrary;
  detachedVideo: DetachedVideoPlayer;
  vba: VbaController;
  pdfImport: PdfTextController;
  templateLibrary: TemplateLibrary;
  connection: ConnectionManager;
  contentLibrary: ContentLibrary;
  workspaceFiles: WorkspaceCatalog;
  workspaceActions: WorkspaceActions;
  serverMedia: ServerMediaLibrary;
  artwork: Artwork;
  organizer: OrganizerStore;
  mailImages: MailImages;

  vbaSourceFiles: VbaSourceFiles;
  officePackages: OfficePackages;
  pictureTools: PictureTools;
  documentTools: DocumentTools;
  documentConversions: DocumentConversions;
  workbookTools: WorkbookTools;
  spreadsheetConversions: SpreadsheetConversions;
  delimitedText: DelimitedText;
  printing: Printing;
};
