// The user closes the window. No edit is lost on the way: the page hands over what
// was typed last, every unsaved file is asked about, and so are letters that could not
// leave. Only then the application ends. Until that is decided, each answer can still be
// taken back by "Cancel".

import { saveFile } from "../commands/save-file";
import { refusalText } from "../model/refusal-text";
import type { LettersLeft } from "../services/organizer";
import { flushPage } from "./flush";
import { ended, quit } from "./quit";
import type { Zezavav } from "./zezavav";

const answers = ["Save", "No, don’t save", "Keep recovery draft and close", "Cancel"] as const;

export async function confirmWindowClose(zezavav: Zezavav): Promise<void> {
  const { services, saveJobs, shell, shellFiles, store, window } = zezavav;
  if (zezavav.closing || zezavav.closePending) return;
  zezavav.closePending = true;
  // What is typed from here on could no longer be asked about.
  const releaseInput = window.ignoreInput();
  let isDecided = false;
  try {
    services.pdfImport.cancel();
    await Promise.allSettled(saveJobs.values());
    await flushPage(zezavav);
    const discarded = await askAboutChanges(zezavav);
    // Who has opened a file meanwhile needs the window for it.
    if (discarded && (await mayLeaveLetters(zezavav)) && shellFiles.length === 0) {
      for (const id of discarded) store.clearDraft(id);
      zezavav.closing = isDecided = true;
    }
  } catch (error) {
    // The question is taken away by a log-out, which ends the application without its answer, and
    // by a failure of the page.
    if (zezavav.closePending && !zezavav.closing)
      await shell.dialogs
        .showError({ title: "Your work is still open", message: (error as Error).message, window })
        .catch(console.error);
  } finally {
    zezavav.closePending = false;
    if (!zezavav.closing) {
      releaseInput();
      if (shellFiles.length > 0) window.send("zezavav:shell-open");
    }
  }
  if (isDecided) await quit(zezavav);
}

/** The files whose changes are dropped. Nothing when the window is to stay open. */
async function askAboutChanges(zezavav: Zezavav): Promise<string[] | undefined> {
  const discarded: string[] = [];
  for (const session of [...zezavav.store.sessions.values()]) {
    if (!session.dirty) continue;
    // Files can have the same name, and new ones always do.
    zezavav.window.send("zezavav:asked-about", session.id);
    const answer = await zezavav.shell.dialogs.ask({
      title: "Keep your changes",
      message: `Save changes to ${session.name}?`,
      buttons: [...answers],
      defaultButton: answers.indexOf("Save"),
      cancelButton: answers.indexOf("Cancel"),
      window: zezavav.window,
    });
    switch (answers[answer]) {
      case "Save":
        if (!(await saveFile(zezavav, session.id, session.model))) return undefined;
        break;
      case "No, don’t save":
        discarded.push(session.id);
        break;
      case "Keep recovery draft and close":
        zezavav.store.writeLastDraft(session.id);
        break;
      default:
        return undefined;
    }
  }
  return discarded;
}

/** Whoever has sent a letter takes it for gone, so he is told once what keeps it here. */
async function mayLeaveLetters({ services, shell, window }: Zezavav): Promise<boolean> {
  const { organizer } = services;
  const left = await organizer.sendLast().catch(() => undefined); // its panel tells why
  const message = left && lettersLeftText(left);
  if (!message) return true;
  const buttons = ["Close", "Cancel"];
  const answer = await shell.dialogs.ask({
    title: "Not sent yet",
    message,
    buttons,
    defaultButton: buttons.indexOf("Close"),
    cancelButton: buttons.indexOf("Cancel"),
    window,
  });
  if (buttons[answer] !== "Close") return false;
  const refused = left.refused.map(({ id }) => id);
  // Where that fails, he is asked again next time.
  await ended(() => organizer.lettersTold({ waiting: left.waiting, refused }));
  return true;
}

function lettersLeftText({ waiting, reason, refused }: LettersLeft): string {
  const paragraphs = refused.map(refusalText);
  if (refused.length > 0)
    paragraphs.push("What came back is in Drafts, to be corrected and sent again.");
  const { length } = waiting;
  const letters = length === 1 ? "A message is" : `${length} messages are`;
  if (length > 0)
    paragraphs.push(
      `${letters} still on this computer. ${reason}`,
      "Tamwick tries again as soon as it is open.",
    );
  return paragraphs.join("\n\n");
}
