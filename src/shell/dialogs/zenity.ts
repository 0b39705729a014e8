// System dialogs through zenity.

import type { AppWindow, FileFilter } from "../shell";
import type { DialogProgram } from "./dialog-program";
import { nearestFolder, nearestTarget } from "./nearest-folder";
import { DialogFailed, runDialog, type DialogOutcome } from "./run-dialog";

/** Started from a terminal, zenity would else attach the dialog to that window. */
const zenity = (options: string[], window: AppWindow | undefined) =>
  runDialog("zenity", options, { environment: { WINDOWID: undefined }, window });

export const zenityDialogs: DialogProgram = {
  async chooseFiles({ title, several, folder, filters = [], window }) {
    return chosenPaths(
      await zenity(
        [
          "--file-selection",
          `--title=${title}`,
          ...(folder ? [`--filename=${nearestFolder(folder)}/`] : []),
          // A path has no two slashes in a row, so no name can look like the separator.
          ...(several ? ["--multiple", "--separator=//"] : []),
          ...filters.map(filterOption),
        ],
        window,
      ),
    );
  },

  async chooseTarget({ title, path, filters = [], window }) {
    const paths = chosenPaths(
      await zenity(
        [
          "--file-selection",
          "--save",
          "--confirm-overwrite",
          `--title=${title}`,
          `--filename=${nearestTarget(path)}`,
          ...filters.map(filterOption),
        ],
        window,
      ),
    );
    return paths?.[0];
  },

  async ask({ title, message, detail, buttons, defaultButton, cancelButton, window }) {
    const first = cancelButton === 0 ? 1 : 0;
    const others = buttons.filter((_, index) => index !== first && index !== cancelButton);
    const { code, output } = await zenity(
      [
        buttons.length > 1 ? "--question" : "--info",
        "--no-markup", // which also leaves backslashes alone
        "--width=460",
        `--title=${title}`,
        `--text=${detail ? `${message}\n\n${detail}` : message}`,
        `--ok-label=${buttons[first] ?? buttons[0]}`,
        ...(buttons.length > 1 ? [`--cancel-label=${buttons[cancelButton]}`] : []),
        ...others.map((button) => `--extra-button=${button}`),
        ...(defaultButton === cancelButton && buttons.length > 1 ? ["--default-cancel"] : []),
      ],
      window,
    );
    if (!output) return code === 0 && buttons.length > 1 ? first : cancelButton;
    const answer = buttons.indexOf(output);
    if (answer < 0) throw new DialogFailed(`It answered “${output}”.`);
    return answer;
  },

  async showError({ title, message, window }) {
    await zenity(
      ["--error", "--no-markup", "--width=460", `--title=${title}`, `--text=${message}`],
      window,
    );
  },
};

function chosenPaths({ code, output }: DialogOutcome) {
  if (code === 1) return undefined;
  if (!output) throw new DialogFailed("It answered no file.");
  return output.split(/\/\/(?=\/)/);
}

/** Patterns tell capitals from small letters, users don't. */
function filterOption({ name, extensions }: FileFilter) {
  const patterns = extensions.map(
    (extension) =>
      `*.${extension.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`)}`,
  );
  return `--file-filter=${name.replaceAll("|", "/")} | ${patterns.join(" ")}`;
}
