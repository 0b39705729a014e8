// Builds the application's services in their order, connects them with each other
// and the core, and shows the page. The only file that knows everything.

import path from "node:path";
import { version } from "../package.json";
import { buildSettings } from "./build-settings";
import { applicationAddress, isApplicationPage } from "./core/app/application-page";
import { flushPage, receiveFlushed } from "./core/app/flush";
import { handleAppProtocol } from "./core/app/private-addresses";
import { playbackLibrary } from "./core/app/playback-library";
import { quit } from "./core/app/quit";
import { renderPhoto } from "./core/app/render-photo";
import { requireKeyring } from "./core/app/require-keyring";
import { sayFailedStart } from "./core/app/say-failed-start";
import { receiveShellFile } from "./core/app/shell-files";
import { broadcast } from "./core/app/status";
import { followWindow } from "./core/app/window-life";
import { createZezavav, type Handover, type Zezavav } from "./core/app/zezavav";
import { handleZezavavRequest } from "./core/bridge/main/request-channel";
import { dispatch } from "./core/commands/dispatch";
import { tryFileRecovery } from "./core/commands/workspace-commands";
import { officePackages } from "./core/office/office-packages";
import { looksLikeWordXml } from "./core/office/xml/looks-like-word-xml";
import type { PictureTools } from "./core/services/conversions";
import type { Services } from "./core/services/services";
import { DocumentStore } from "./core/store/document-store";
import { retireToVersions } from "./core/store/version-history";
import { decodeDelimited, parseDelimited } from "./conversions/workbooks/delimited/parse-delimited";
import { readDelimited } from "./conversions/workbooks/delimited/read-delimited";
import { writeDelimited } from "./conversions/workbooks/delimited/write-delimited";
import { spreadsheetThread } from "./conversions/workbooks/thread/convert-in-thread";
import { readDocumentFormat, writeDocumentFormat } from "./conversions/documents/document-formats";
import { readLegacyWord } from "./conversions/documents/word-binary/read-legacy-word";
import { documentLayout } from "./documents/model/layout";
import { mergeDocument } from "./documents/model/mail-merge";
import { validateNativeRaster } from "./documents/model/pictures/native-raster";
import { pictureInfo } from "./documents/model/pictures/picture-info";
import { documentFiles } from "./documents/word/document-files";
import { writeRichDocument } from "./documents/word/write-document";
import { AttachmentStaging } from "./services/mail/attachment-staging";
import { MailImages } from "./services/mail/pictures/mail-images";
import { OrganizerStore } from "./services/organizer/organizer-store";
import { ContentLibrary } from "./services/content/content-library";
import { largestFile, photoLimits } from "./services/content/photo-header";
import { LocalMediaLibrary } from "./services/media/local/local-media-library";
import { zezavavArtwork } from "./services/media/server/artwork";
import { ServerMediaLibrary } from "./services/media/server/server-media-library";
import { pdfTextModel } from "./print/pdf-import/pdf-text";
import { PdfTextController } from "./print/pdf-import/pdf-text-controller";
import { createPrinting } from "./print/job/printing";
import { DetachedVideoPlayer } from "./services/media/video-window/detached-video-player";
import { TemplateLibrary } from "./services/templates/template-library";
import { ZezavavMediaTransport } from "./services/transport/media-transport";
import type { AppWindow, Shell } from "./shell/shell";
import {
  readVbaProjectSources,
  readVbaSourceFile,
  writeVbaSourceFile,
} from "./vba/project/source/source-files";
import { VbaController } from "./vba/project/vba-controller";
import { exportExcelPivot } from "./workbook/files/own/export-pivot";
import { writeWorkbook } from "./workbook/files/own/write-workbook";
import { workbookFiles } from "./workbook/files/workbook-files";
import type { WorkbookModel } from "./workbook/model/workbook-model";
import { WorkspaceCatalog } from "./workspace/catalog/workspace-catalog";
import { ConnectionManager } from "./workspace/connection/connection-manager";
import { isOpen } from "./workspace/files/open-files";
import { WorkspaceActions } from "./workspace/files/workspace-actions";
import type { SyncOptions } from "./workspace/sync/workspace-sync";
import { makeWorkspaceSync } from "./workspace/sync/workspace-sync-client";

type StartZezavav = {
  /** The folder of the built programs that run beside this one. */
  programs: string;
  /** The folder of the built pages. */
  pages: string;
  workspace: string;
  /** To be opened at once. */
  file?: string | undefined;
};

/** Ends when the application stands, or has said why it does not. */
export async function startZezavavApp(
  shell: Shell<Handover>,
  window: AppWindow,
  { programs, pages, workspace, file }: StartZezavav,
): Promise<void> {
  let zezavav: Zezavav | undefined;
  try {
    zezavav = buildZezavav(shell, window, { programs, workspace });
    receiveShellFile(zezavav, file);
    await showPage(zezavav, pages);
    await finishStart(zezavav);
  } catch (error) {
    if (zezavav?.closing) return;
    window.ignoreInput();
    await sayFailedStart(shell, buildSettings.applicationName, error as Error, window);
    process.exitCode = 1;
    await (zezavav ? quit(zezavav) : shell.quit());
  }
}

/** Some services know others that are built after them: none of them asks before all stand. */
function buildZezavav(
  shell: Shell<Handover>,
  window: AppWindow,
  { programs, workspace: folder }: Pick<StartZezavav, "programs" | "workspace">,
): Zezavav {
  const { readSpreadsheetFormat, writeSpreadsheetFormat } = spreadsheetThread(
    path.join(programs, "conversion-program.js"),
  );
  const store = new DocumentStore(shell.dataDirectory, folder, {
    document: documentFiles,
    workbook: workbookFiles,
    packages: officePackages,
    readers: {
      looksLikeWordXml,
      readLegacyWord,
      readDocumentFormat,
      readDelimited,
      readSpreadsheetFormat,
    },
  });
  const { dataDirectory, workspace } = store;
  const onChange = () => broadcast(zezavav);

  const connection = buildConnection(shell, store, {
    actions: () => workspaceActions,
    onChange,
  });
  const workspaceActions = new WorkspaceActions(store, {
    coordinate: (operation) => connection.withWorkspaceMutation(operation),
  });
  const organizer = new OrganizerStore(connection, { dataDirectory, workspace });
  const media = new LocalMediaLibrary();
  media.initialize(dataDirectory);
  const serverMedia = new ServerMediaLibrary(connection);
  const serverMode = { music: false, video: false };
  const pictureTools: PictureTools = {
    pictureInfo,
    validateNativeRaster: (bytes, limits) =>
      validateNativeRaster(bytes, limits, (picture) =>
        shell.pictures.size(picture, { pixels: limits.maxPixels }),
      ),
  };

  const services: Services = {
    connection,
    workspaceActions,
    workspaceFiles: new WorkspaceCatalog(workspace, path.join(programs, "catalog-program.js")),
    organizer,
    mailImages: new MailImages(organizer),
    attachments: new AttachmentStaging(),
    media,
    serverMedia,
    artwork: (request) => zezavavArtwork(connection, request),
    detachedVideo: new DetachedVideoPlayer({
      shell,
      library: playbackLibrary({ serverMode, services: { media, serverMedia } }),
      folder: programs,
      onChange: (state) => window.send("zezavav:video-window-status", state),
    }),
    contentLibrary: new ContentLibrary(connection, {
      workspace,
      renderPhoto: (bytes, width) => renderPhoto(shell.pictures, bytes, width),
      validatePhoto: (bytes) => pictureTools.validateNativeRaster(bytes, photoLimits),
      commitCopy: (target, bytes) =>
        store.commitCopy(target, bytes, { maxPreviousBytes: largestFile }),
    }),
    templateLibrary: new TemplateLibrary(workspace, (model) => store.validateModel(model)),
    vba: new VbaController(store, { program: path.join(programs, "vba-worker.js") }),
    pdfImport: new PdfTextController({
      folder: programs,
      temporaryRoot: path.join(dataDirectory, "pdf-import"),
      onChange,
    }),
    printing: {
      ...createPrinting({ shell, folder: programs, workspace }),
      pdfTextModel,
    },

    officePackages,
    pictureTools,
    documentTools: { documentLayout: () => documentLayout(), mergeDocument, writeRichDocument },
    documentConversions: { writeDocumentFormat },
    workbookTools: {
      writeWorkbook: (model: WorkbookModel) => writeWorkbook(model),
      exportExcelPivot,
    },
    spreadsheetConversions: { writeSpreadsheetFormat },
    vbaSourceFiles: { readVbaSourceFile, readVbaProjectSources, writeVbaSourceFile },
    delimitedText: { decodeDelimited, parseDelimited, writeDelimited },
  };
  const { website, feedback } = buildSettings;
  const addresses = { website, feedback };
  const zezavav = createZezavav({ version, shell, window, store, services, serverMode, addresses });
  return zezavav;
}

function buildConnection(
  shell: Shell<Handover>,
  { dataDirectory, recoveryDirectory, workspace, sessions }: DocumentStore,
  { actions, onChange }: { actions: () => WorkspaceActions; onChange: () => void },
): ConnectionManager {
  const { credentials } = shell;
  const vaultReady = () => requireKeyring(shell);
  return new ConnectionManager({
    dataDirectory,
    workspace,
    vaultReady,
    seal: (text) => vaultReady().then(() => credentials.seal(text)),
    unseal: (bytes) => vaultReady().then(() => credentials.unseal(bytes)),
    makeSync: makeWorkspaceSync,
    makeTransport: (config, options) => new ZezavavMediaTransport(config, options),
    clientOptions: {
      ...remoteAdoptions(actions),
      isOpen: (file) => isOpen(sessions, [file]),
      keepVersion: (...file) => retireToVersions(recoveryDirectory, ...file),
    },
    onChange,
  });
}

/** What the server changes among the folders is done here by the file actions, which are built later. */
function remoteAdoptions(actions: () => WorkspaceActions): Partial<SyncOptions> {
  return {
    localCaseRename: async (...change) => actions().adoptRemoteCasePath(...change),
    localCaseDirectoryRename: async (...change) => actions().adoptRemoteCaseDirectory(...change),
    localDirectoryMove: async (...change) => actions().adoptRemoteDirectoryMove(...change),
    localDirectoryCreate: async (...change) => actions().adoptRemoteDirectory(...change),
    localDirectoryRemove: async (...change) => actions().retireRemoteDirectory(...change),
    localFileMove: async (...change) => actions().adoptRemoteFileMove(...change),
    localRemove: async (...change) => actions().retireRemoteEntry(...change),
  };
}

async function showPage(zezavav: Zezavav, pages: string): Promise<void> {
  const { services, shell, window } = zezavav;
  shell.answerAddresses(handleAppProtocol(services, pages));
  zezavav.store.firstLook = handleZezavavRequest({
    messages: shell.messages,
    isTrusted: (sender) => isApplicationPage(zezavav, sender),
    dispatch: (command, payload) => dispatch(zezavav, command, payload),
    send: (name, value) => window.send(name, value),
  });
  shell.messages.onMessage("zezavav:flushed", (answer, sender) =>
    receiveFlushed(zezavav, answer, sender),
  );
  followWindow(zezavav);
  // Any program of the user can hand something over.
  shell.onSecondStart((handover: Handover | null) => {
    receiveShellFile(zezavav, handover?.file);
    void window.focus();
  });
  await window.load(applicationAddress);
}

/** The user may be typing by now. A failure ends the start, but not before that is a draft. */
async function finishStart(zezavav: Zezavav): Promise<void> {
  try {
    // At once, so that nobody saves a file whose versions are still on their way to it.
    await tryFileRecovery(zezavav);
    await zezavav.services.connection.start();
    // Sync, if there is any, hears of what was finished.
    await tryFileRecovery(zezavav);
    broadcast(zezavav);
    zezavav.store.spareRoom.keep();
  } catch (error) {
    zezavav.window.ignoreInput();
    await flushPage(zezavav).catch(console.error);
    throw error;
  }
}
