// The system's dialogs. They are programs of their own and don't block our windows by
// themselves, so a window takes no input while its dialog stands.

import path from "node:path";
import { findProgram } from "../find-program";
import type { AppWindow, Dialogs } from "../shell";
import type { DialogProgram } from "./dialog-program";
import { kdialogDialogs } from "./kdialog";
import { closeDialogs, DialogFailed } from "./run-dialog";
import { windowsDialogs } from "./windows";
import { zenityDialogs } from "./zenity";

/** Where the user last chose from, by the title of the dialog. */
const lastFolders = new Map<string, string>();

export const dialogs: Dialogs = {
  async chooseFiles(options) {
    const folder = lastFolders.get(options.title) ?? options.folder;
    const files = await over(options.window, (program) =>
      program.chooseFiles({ ...options, ...(folder && { folder }) }),
    );
    if (files?.[0]) lastFolders.set(options.title, path.dirname(files[0]));
    return files;
  },
  chooseTarget: (options) => over(options.window, (program) => program.chooseTarget(options)),
  ask: (question) =>
    over(question.window, (program) =>
      program.ask({ defaultButton: 0, cancelButton: question.buttons.length - 1, ...question }),
    ),
  showError: (error) => over(error.window, (program) => program.showError(error)),
  closeAll: closeDialogs,
};

async function over<Answer>(
  window: AppWindow | undefined,
  show: (program: DialogProgram) => Promise<Answer>,
) {
  const program = dialogProgram();
  const release = window?.ignoreInput();
  try {
    return await show(program);
  } finally {
    release?.();
  }
}

function dialogProgram(): DialogProgram {
  if (process.platform === "win32") return windowsDialogs;
  if (findProgram(["zenity"])) return zenityDialogs;
  if (findProgram(["kdialog"])) return kdialogDialogs;
  throw new DialogFailed("Install the package zenity.");
}
