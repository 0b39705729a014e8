// What happens to the application when something happens to its window.

import { applicationAddress } from "./application-page";
import { confirmWindowClose } from "./close-window";
import { flushPage } from "./flush";
import { quit } from "./quit";
import { broadcast } from "./status";
import type { Zezavav } from "./zezavav";

/** A page that fails again this soon would fail for ever. */
const shortestLife = 5_000; // ms

export function followWindow(zezavav: Zezavav): void {
  const { shell, window } = zezavav;
  let revived = -Infinity;

  window.onCloseRequest(() => void confirmWindowClose(zezavav));
  window.onFullScreen(() => broadcast(zezavav));
  window.onCrashed(() => {
    if (zezavav.closing) return;
    if (performance.now() - revived < shortestLife) return void quit(zezavav);
    revived = performance.now();
    void revive(zezavav);
  });
  // Closed without asking: by a failure of the browser. The drafts wait on disk.
  window.onClosed(() => {
    if (!zezavav.closing) void quit(zezavav);
  });
  let wasWarned = false;
  let isEnding = false;
  shell.onEndRequest(() => {
    if (zezavav.closing || isEnding) return; // what was discarded stays so
    isEnding = keepLastDrafts(zezavav) || wasWarned;
    wasWarned = true;
    if (isEnding) void endWithoutQuestions(zezavav);
  });
}

/** Where the disk takes no more drafts, the first request only says so. */
function keepLastDrafts({ shell, store, window }: Zezavav): boolean {
  try {
    store.beginLastDrafts();
    return true;
  } catch (error) {
    const message = `${(error as Error).message} Free some room or save them elsewhere. Ending Tamwick again ends it without them.`;
    console.error(message); // who pressed Ctrl+C looks at the terminal
    void shell.dialogs
      .showError({ title: "Your work is still open", message, window })
      .catch(console.error);
    return false;
  }
}

/** Log-out or a signal: the latest edits become drafts, and nobody is asked. */
async function endWithoutQuestions(zezavav: Zezavav): Promise<void> {
  zezavav.shell.endHandovers(); // a start from now on is one of its own, or nothing would open
  await flushPage(zezavav).catch(console.error);
  await quit(zezavav);
}

/** The new page knows none of the open files. It offers their drafts instead. */
async function revive(zezavav: Zezavav): Promise<void> {
  const { flushes, saveJobs, services, shell, store, window } = zezavav;
  zezavav.closePending = false; // the window stays: its next page has to offer the drafts
  for (const settle of flushes.values()) settle("The page has failed.");
  await Promise.allSettled(saveJobs.values());
  shell.dialogs.closeAll(); // nobody would get what is chosen there
  for (const id of [...store.sessions.keys()]) {
    store.close(id, { discard: true });
    services.vba.reset(id);
  }
  await window.load(applicationAddress);
}
