// The user closes the window. No edit is lost on the way: the page hands over what
// was typed last, and every unsaved file is asked about. Only then the application ends.
// Until that is decided, each answer can still be taken back by "Cancel".

import { saveFile } from "../commands/save-file";
import { flushPage } from "./flush";
import { quit } from "./quit";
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
    if (discarded && shellFiles.length === 0) {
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
