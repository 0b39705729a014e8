// An interrupted folder move, for the person who wonders why sync waits.

import type { MoveRecoveryView, SyncRule } from "../../core/model/connection-view";
import type { ConnectedSync } from "../sync/workspace-sync";
import { isSyncedAs } from "../sync-rules";

const longestKey = 65_536; // in UTF-16 units

type SavedMove = Pick<ConnectedSync, "config" | "folderState" | "pendingFolderMove" | "rulesWith">;

/**
 * Nothing while no move is pending. `normalizeSelections` checks rules as the settings do.
 * A saved move that can't be read is told and not thrown.
 */
export function syncMoveRecoveryView(
  client: SavedMove | null,
  selections: readonly SyncRule[],
  normalizeSelections: (rules: unknown) => SyncRule[],
): MoveRecoveryView | null {
  if (!client?.folderState?.pendingMove) return null;
  try {
    return pendingView(client, selections, normalizeSelections);
  } catch {
    return {
      state: "attention",
      message:
        "A saved folder move needs attention. Local and server copies are preserved. Keep this connection until the move can be verified.",
    };
  }
}

function pendingView(
  client: SavedMove,
  selections: readonly SyncRule[],
  normalizeSelections: (rules: unknown) => SyncRule[],
): MoveRecoveryView {
  const { remoteFolder } = client.config;
  const { selectionKey } = client.folderState!;
  if (selectionKey.length > longestKey) throw new Error("The saved rules are too long.");

  const move = client.pendingFolderMove();
  if (!move) throw new Error("The move doesn’t fit the saved folders.");
  const { source, destination, files, folders } = move;
  const originalSelections = normalizeSelections(JSON.parse(selectionKey));
  if (JSON.stringify(originalSelections) !== selectionKey)
    throw new Error("The saved rules are not in their normal form.");

  const below = (path: string) => path.slice(remoteFolder.length + 1);
  const rules = client.rulesWith(selections);
  const selectionMismatch = [source, destination].some(
    (folder) => !isSyncedAs(originalSelections, rules, below(folder)),
  );
  return {
    state: selectionMismatch ? "paused" : "pending",
    message: selectionMismatch
      ? "A folder move is waiting for its original sync selections. Local and server copies are preserved."
      : "Verifying an interrupted folder move. Sync now can retry it safely.",
    source: below(source),
    destination: below(destination),
    fileCount: files.length,
    folderCount: folders.length,
    selectionMismatch,
    ...(selectionMismatch && { originalSelections }),
  };
}
