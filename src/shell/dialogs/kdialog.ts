// System dialogs through kdialog, for desktops that have it and not zenity.

import type { AppWindow, FileFilter } from "../shell";
import type { DialogProgram } from "./dialog-program";
import { nearestFolder, nearestTarget } from "./nearest-folder";
import { runDialog } from "./run-dialog";

const kdialog = (title: string, options: string[], window: AppWindow | undefined) =>
  runDialog("kdialog", ["--title", title, ...options], { window, lastAnswer: 2 });

/** The printed answer, unless the person cancelled. */
async function answered(title: string, options: string[], window: AppWindow | undefined) {
  const { code, output } = await kdialog(title, options, window);
  return code === 0 && output ? output : undefined;
}

export const kdialogDialogs: DialogProgram = {
  async chooseFiles({ title, several, folder, filters, window }) {
    const start = folder ? nearestFolder(folder) : "";
    const options = [
      ...(several ? ["--multiple", "--separate-output"] : []),
      ...["--getopenfilename", start, filterText(filters)],
    ];
    // Each path has a line of its own, and a name may hold line breaks too.
    return (await answered(title, options, window))?.split(/\n(?=\/)/);
  },

  chooseTarget: ({ title, path, filters, window }) =>
    answered(title, ["--getsavefilename", nearestTarget(path), filterText(filters)], window),

  async ask({ title, message, detail, buttons, cancelButton, window }) {
    const text = asMarkup(detail ? `${message}\n\n${detail}` : message);
    const others = buttons.flatMap((_, index) => (index === cancelButton ? [] : [index]));
    const label = (index: number) => buttons[index]!.replaceAll("&", "&&");

    if (others.length === 0) {
      await kdialog(title, ["--msgbox", text, "--ok-label", label(0)], window);
      return cancelButton;
    }
    // Questions have three buttons at most; more answers stand in a list.
    if (others.length > 2) {
      const list = others.flatMap((index) => [String(index), buttons[index]!]);
      const cancel = ["--cancel-label", label(cancelButton)];
      const chosen = await answered(title, ["--menu", text, ...list, ...cancel], window);
      return chosen === undefined ? cancelButton : Number(chosen);
    }
    const [first, second] = others as [number, number?];
    const { code } = await kdialog(
      title,
      [
        ...[second === undefined ? "--yesno" : "--yesnocancel", text],
        ...["--yes-label", label(first), "--no-label", label(second ?? cancelButton)],
        ...["--cancel-label", label(cancelButton)],
      ],
      window,
    );
    return [first, second][code] ?? cancelButton;
  },

  async showError({ title, message, window }) {
    await kdialog(title, ["--error", asMarkup(message)], window);
  },
};

/** It guesses whether a text is markup, and reads backslashes; so nothing is left to guess. */
const asMarkup = (text: string) =>
  `<qt>${text
    .replace(/[&<>"\\]/g, (character) => `&#${character.charCodeAt(0)};`)
    .replaceAll("\n", "<br>")}</qt>`;

const filterText = (filters: FileFilter[] = []) =>
  filters
    .map(({ name, extensions }) => {
      const patterns = extensions.flatMap((e) => [`*.${e}`, `*.${e.toUpperCase()}`]);
      return `${name.replace(/[()|]/g, " ")} (${patterns.join(" ")})`;
    })
    .join("|");
