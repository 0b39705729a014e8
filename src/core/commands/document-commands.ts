// The open files: opened, drafted, saved and closed.

import path from "node:path";
import { broadcast, status } from "../app/status";
import type { DocumentCommands } from "../bridge/commands";
import { safePath } from "../files/safe-path";
import { spreadsheetImportFormats } from "../store/contract";
import { chooseFile } from "./chosen-files";
import type { Handlers } from "./handlers";
import { openLocal } from "./open-local";
import { kindFolder, saveFile } from "./save-file";
import { takeShellFile } from "./take-shell-file";
import { keepTypedMacros } from "./typed-macros";

const officeFormats = "pdf doc dot docm dotm xlsm xltm docx xlsx dotx xltx csv tsv txt".split(" ");
const openFilter = {
  name: "Documents, spreadsheets and templates",
  extensions: [...officeFormats, ...spreadsheetImportFormats, "rtf", "odt", "htm"],
};

export const documentCommands: Handlers<DocumentCommands> = {
  state: (zezavav) => status(zezavav),

  async fullscreen(zezavav, { enabled }) {
    await zezavav.window.setFullScreen(enabled === true);
    broadcast(zezavav);
    return { enabled: zezavav.window.isFullScreen };
  },

  new: ({ store }, { kind }) => store.create(kind),

  async open(zezavav, { kind }) {
    const preferredKind = kind === "workbook" ? "workbook" : "document";
    const folder = path.join(zezavav.store.workspace, kindFolder({ kind: preferredKind }));
    const file = await chooseFile(zezavav, "Open a local file", openFilter, folder);
    if (!file) return null;
    return openLocal(zezavav, file, { textAsWorkbook: kind === "workbook", preferredKind });
  },

  openWorkspace: (zezavav, { path }) =>
    openLocal(zezavav, safePath(zezavav.store.workspace, String(path))),

  async nextShellFile(zezavav) {
    // While the window closes, they wait for the decision.
    const file = zezavav.closePending ? undefined : zezavav.shellFiles.shift();
    if (!file) return null;
    try {
      return await takeShellFile(zezavav, file);
    } catch (error) {
      return { error: (error as Error).message || "Unable to open the selected file." };
    }
  },

  pdfCancel: ({ services }) => services.pdfImport.cancel(),

  fileVersions: ({ store }, { id }) => store.versions(id),
  fileVersionOpen: ({ store }, { id, version }) => store.openVersion(id, version),

  validate({ store }, { id, model }) {
    if (id) return store.validateInSteps(id, model);
    store.validateModel(model);
    return true;
  },

  save: (zezavav, { id, model, saveAs }) =>
    saveFile(zezavav, id, model, { saveAs: saveAs === true }),

  draft({ closing, store }, { id, model, unfinished }) {
    // It could bring back a text that the user has just discarded.
    if (closing) throw new Error("The application is closing.");
    return unfinished || !model ? store.draftUnfinished(id, model) : store.draft(id, model);
  },

  closeDocument(zezavav, { id, keepRecovery, discardChanges }) {
    if (zezavav.saveJobs.has(id))
      throw new Error("Wait for this file to finish saving before closing its tab.");
    const { store } = zezavav;
    const session = store.session(id);
    store.close(id, {
      discard: keepRecovery === true,
      discardChanges: discardChanges === true,
    });
    // Nobody can open it again.
    if (!session.path && keepRecovery !== true) keepTypedMacros(store, session, null);
    zezavav.services.vba.reset(id);
    broadcast(zezavav);
    return true;
  },

  recover(zezavav, { id }) {
    const view = zezavav.store.recover(id);
    broadcast(zezavav);
    return view;
  },
};
