// What a sync rule keeps on this computer leaves copies elsewhere: saved under another name,
// converted, as a template or as a PDF file. None of them reaches the server unless its user wants
// that.

import path from "node:path";
import type { AppWindow, Dialogs } from "../../shell/shell";
import type { ConnectionManager } from "../services/workspace";

type Surroundings = {
  shell: { dialogs: Pick<Dialogs, "ask"> };
  store: { workspace: string };
  services: { connection: Pick<ConnectionManager, "isKeptHere" | "withWorkspaceMutation"> };
  window: AppWindow;
};

/** `sources` are the files that the copy comes from. Answers false when its user has cancelled. */
export async function mayCopyTo(
  { shell, store, services, window }: Surroundings,
  sources: readonly string[],
  target: string,
  name = path.basename(target),
): Promise<boolean> {
  const { connection } = services;
  const placeOf = (file: string) => path.relative(store.workspace, file).replaceAll(path.sep, "/");
  const isInside = (file: string) => file.startsWith(store.workspace + path.sep);
  if (!isInside(target) || connection.isKeptHere(placeOf(target))) return true;
  const source = sources
    .filter(isInside)
    .map(placeOf)
    .find((place) => connection.isKeptHere(place));
  if (source === undefined) return true;

  const answer = await shell.dialogs.ask({
    title: "Keep on this computer",
    message: `A sync rule keeps “${path.posix.basename(source)}” on this computer. Keep “${name}” here, too?`,
    detail: "Otherwise it is synced with your server.",
    buttons: ["Keep here", "Sync", "Cancel"],
    defaultButton: 0,
    cancelButton: 2,
    kind: "question",
    window,
  });
  if (answer === 0)
    await connection.withWorkspaceMutation((_, remember) => {
      remember.takeRulesAlong(source, placeOf(target));
    });
  return answer !== 2;
}
