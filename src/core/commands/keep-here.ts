// What a sync rule keeps on this computer leaves copies elsewhere: saved under another name,
// converted, as a template or as a PDF file. None of them reaches the server unless its user wants
// that.

import path from "node:path";
import type { AppWindow, Dialogs } from "../../shell/shell";
import type { Zezavav } from "../app/zezavav";
import { entryAt } from "../files/entry-at";
import type { ConnectionManager, KeepAnswer } from "../services/workspace";

type Surroundings = {
  shell: { dialogs: Pick<Dialogs, "ask"> };
  store: { workspace: string };
  services: { connection: Pick<ConnectionManager, "exposes" | "keepHere"> };
  window: AppWindow;
};

/** `sources` are the files that the copy comes from. Answers false when its user has cancelled. */
export function mayCopyTo(
  surroundings: Surroundings,
  sources: readonly string[],
  target: string,
  name?: string,
): Promise<boolean> {
  return copyAsker(surroundings)(sources, target, name);
}

/** For several copies: what is answered for the first one holds for all. */
export function copyAsker({ shell, store, services, window }: Surroundings) {
  const { connection } = services;
  let answer: KeepAnswer | undefined;
  const placeOf = (file: string) => path.relative(store.workspace, file).replaceAll(path.sep, "/");
  const isInside = (file: string) => file.startsWith(store.workspace + path.sep);
  return async (sources: readonly string[], target: string, name = path.basename(target)) => {
    if (!isInside(target)) return true;
    const copy = placeOf(target);
    for (const source of sources.filter(isInside).map(placeOf)) {
      if (!(await connection.exposes(source, copy))) continue;
      answer ??= await askToKeep(shell.dialogs, window, { source, copy: name });
      if (answer === "keep") await connection.keepHere(copy, true);
      return answer !== "cancel";
    }
    return true;
  };
}

/** Whether what comes out of something private stays on this computer, too. */
export function askToKeep(
  dialogs: Pick<Dialogs, "ask">,
  window: AppWindow,
  { source, copy }: { source: string; copy: string },
): Promise<KeepAnswer> {
  const [from, to] = [source, copy].map((place) => path.posix.basename(place));
  const message = `A sync rule keeps “${from}” on this computer. Keep “${to}” here, too?`;
  return ask(dialogs, window, { message });
}

/**
 * What another program may have left over from something private, or the server has where that was.
 * Nobody is asked twice.
 */
export async function askWhatIsPrivate({ shell, store, services, window }: Zezavav): Promise<void> {
  const { connection } = services;
  for (const place of connection.questions()) {
    const question = entryAt(path.join(store.workspace, place))
      ? {
          message: `“${place}” may belong to something that you keep on this computer. Keep it here, too?`,
        }
      : {
          message: `Your server has “${place}”. Something that you keep on this computer was there before. Sync that place from now on?`,
          detail: "Then whatever you put there goes to your server, too.",
          keep: "Don’t sync",
        };
    const answer = await ask(shell.dialogs, window, question);
    if (answer === "cancel") return;
    await connection.keepHere(place, answer === "keep");
  }
}

type Question = {
  message: string;
  detail?: string;
  /** The button that lets nothing leave. */
  keep?: string;
};

async function ask(
  dialogs: Pick<Dialogs, "ask">,
  window: AppWindow,
  { message, detail = "Otherwise it is synced with your server.", keep = "Keep here" }: Question,
): Promise<KeepAnswer> {
  const answer = await dialogs.ask({
    title: "Keep on this computer",
    message,
    detail,
    buttons: [keep, "Sync", "Cancel"],
    defaultButton: 0,
    cancelButton: 2,
    kind: "question",
    window,
  });
  return (["keep", "sync"] as const)[answer] ?? "cancel";
}
