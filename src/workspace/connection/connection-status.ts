// What the window says about the connection, in each of its states.

import { explained } from "../../core/files/explained";
import type { SyncStatus } from "../../core/model/connection-view";
import { inWrittenOrder } from "../../core/model/text/strangers-text";
import { isDiskFull } from "../sync/one-entry";
import type { CycleResult } from "../sync/workspace-sync";

/**
 * For states that start from nothing: the time of the last sync is emptied, and issues are left
 * out.
 */
const fresh = (state: SyncStatus["state"], message: string): SyncStatus => ({
  state,
  message,
  lastSync: null,
});

/**
 * Each of these replaces the former status whole, so earlier issues and the last sync time vanish
 * with it. The states below in passing keep both.
 */
export const statuses = {
  local: fresh("local", "Files are saved on this computer."),
  unreadableSettings: fresh(
    "attention",
    "Connection settings could not be read. Local files remain available; enter the connection again.",
  ),
  locked: fresh("locked", "Unlock your operating system credential store to resume sync."),
  unopenedState: fresh(
    "attention",
    "Saved sync state could not be opened. Local files and receipts are preserved; check local app-storage permissions or pair this folder again.",
  ),
  unpaired: fresh("unpaired", "Pair this server to enable synchronization."),
  disconnected: fresh("local", "Disconnected. Local files remain available."),
  keptAfterDisconnect: fresh(
    "attention",
    "Disconnected. The saved connection could not be cleared; check local app-storage permissions. Local files remain available.",
  ),
  keptAfterRefusal: fresh(
    "unpaired",
    "This device was disconnected, but its saved connection could not be cleared. Check local app-storage permissions before pairing again.",
  ),
};

/** States that pass. What the last cycle came to stays with them. */
const passing = {
  applying: ["paused", "Applying connection settings. Local files remain saved."],
  ready: ["ready", "Ready to sync."],
  syncing: ["syncing", "Syncing in the background…"],
  off: ["current", "Automatic file sync is off. Local files stay on this computer."],
  fileAction: ["paused", "Finishing a local file operation. Your files remain saved."],
  refused: ["unpaired", "The server disconnected this device. Pair it again."],
} as const;

/**
 * The spread comes first, so that state and message win over the old ones. With lastSync 1000 and
 * two issues before, "syncing" changes the sentence and still carries 1000 and both issues.
 */
export function passingStatus(name: keyof typeof passing, before: SyncStatus): SyncStatus {
  // The name isn't the state: "off" is shown as "current", and "refused" as "unpaired".
  const [state, message] = passing[name];
  return { ...before, state, message };
}

export function statusAfterCycle(result: CycleResult, before: SyncStatus): SyncStatus {
  // A paused cycle didn't finish, so the last sync time and the issues of the one before it stay.
  // Past this line nothing of the former status is used.
  if (result.paused) return { ...before, state: "paused", message: result.reason };
  const { folderSyncSupported } = result;
  // Path and error both pass through inWrittenOrder before the window gets them. Only these two
  // fields are taken over, so a further field of an issue has to be added here to be shown.
  const issues = result.issues.map(({ path, error }) => ({
    path: inWrittenOrder(path),
    error: inWrittenOrder(error),
  }));
  // The time is set for a cycle with issues as well: it tells when a cycle last ran to its end,
  // not when all files last matched. An empty issues list replaces the old one, which clears
  // issues that have been solved.
  const finished = { lastSync: Date.now(), issues };
  if (issues.length > 0) {
    const message = `${issues.length} files need attention. Both versions are preserved.`;
    return { state: "attention", message, ...finished };
  }
  // Only an explicit false brings the longer sentence. When the result leaves the field undefined,
  // the plain one is shown.
  const message =
    folderSyncSupported === false
      ? "Files are up to date. Empty-folder sync needs server support and a two-way workspace."
      : "Up to date.";
  return { state: "current", message, ...finished };
}

/** The pairing is saved, and its sync client could not be made. Each tick tries again. */
export function statusWithoutClient(error: unknown): SyncStatus {
  // A full disk gets its own explanation and the state "paused", on top of a status without a last
  // sync. Any other error gives the fixed sentence, and its own message isn't shown.
  return isDiskFull(error) ? statusAfterFailure(error, statuses.local) : statuses.unopenedState;
}

/** The next cycle tries again. */
export function statusAfterFailure(error: unknown, before: SyncStatus): SyncStatus {
  const { message } = explained(error, "Your files remain saved.") as Error;
  // Issues and the last sync time are kept, since a failed cycle has found out nothing new about
  // them.
  return { ...before, state: "paused", message };
}
