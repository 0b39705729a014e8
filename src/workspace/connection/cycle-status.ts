// What the window says after a sync cycle.

import { explained } from "../../core/files/explained";
import type { SyncStatus } from "../../core/model/connection-view";
import type { CycleResult } from "../sync/workspace-sync";

/**
 * Chooses among three outcomes: paused, finished with issues, and finished without.
 */
export function statusAfterCycle(result: CycleResult, before: SyncStatus): SyncStatus {
  // A paused cycle keeps the last sync time and the issues from before, as it has no newer ones.
  if (result.paused) return { ...before, state: "paused", message: result.reason };
  const { issues, folderSyncSupported } = result;
  // Shared by both finished outcomes, so the time moves on even when files need attention.
  const finished = { lastSync: Date.now(), issues };
  if (issues.length > 0) {
    const message = `${issues.length} files need attention. Both versions are preserved.`;
    return { state: "attention", message, ...finished };
  }
  // An undefined folderSyncSupported counts as no complaint; only false does.
  const message =
    folderSyncSupported === false
      ? "Files are up to date. Empty-folder sync needs server support and a two-way workspace."
      : "Up to date.";
  return { state: "current", message, ...finished };
}

/** The next cycle tries again. */
export function statusAfterFailure(error: unknown, before: SyncStatus): SyncStatus {
  const { message } = explained(error, "Your files remain saved.") as Error;
  return { ...before, state: "paused", message };
}
