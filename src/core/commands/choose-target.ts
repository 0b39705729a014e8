// The save dialog of every command that writes a new file.

import { existsSync } from "node:fs";
import path from "node:path";
import type { AppWindow, Dialogs } from "../../shell/shell";
import { makeFolder } from "../files/make-folder";

export type TargetChoice = {
  title: string;
  /** The file that the dialog proposes. */
  path: string;
  filter?: { name: string; extension: string } | undefined;
  /** Says which extension to use; another one is then refused. */
  refusal?: string | undefined;
};

/** The window over which the dialogs stand may be any of the application's. */
type Surroundings = {
  shell: { dialogs: Pick<Dialogs, "chooseTarget" | "ask"> };
  store: { workspace: string };
  window: AppWindow;
};

/** The file that may be written, replacing what stands there. Nothing when the user cancelled. */
export async function chooseTarget(
  { shell, store, window }: Surroundings,
  { title, path: proposed, filter, refusal }: TargetChoice,
): Promise<string | undefined> {
  const folder = path.dirname(proposed);
  // The dialog leaves out folders that don't exist, and the proposal with them.
  if (folder.startsWith(store.workspace + path.sep)) makeFolder(folder);

  for (let name = proposed; ;) {
    const chosen = await shell.dialogs.chooseTarget({
      title,
      path: name,
      ...(filter && { filters: [{ name: filter.name, extensions: [filter.extension] }] }),
      window,
    });
    if (chosen === undefined || !filter) return chosen;
    const extension = path.extname(chosen);
    // A name may end like "Offer 1.2", "Minutes 01.02.2027" or "Letter to Dr. Smith".
    if (/^\.[a-z]\w*$/i.test(extension)) {
      if (refusal && extension.toLowerCase() !== `.${filter.extension}`) throw new Error(refusal);
      return chosen;
    }
    // The dialog has asked about the name as it was typed, not about this one.
    name = `${chosen.replace(/\.$/, "")}.${filter.extension}`;
    if (!existsSync(name) || (await mayReplace(name))) return name;
  }

  async function mayReplace(file: string) {
    const answer = await shell.dialogs.ask({
      title: "Replace file",
      message: `“${path.basename(file)}” already exists. Do you want to replace it?`,
      buttons: ["Replace", "Choose another name"],
      defaultButton: 1,
      cancelButton: 1,
      kind: "warning",
      window,
    });
    return answer === 0;
  }
}
