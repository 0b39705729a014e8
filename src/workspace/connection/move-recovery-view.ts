// An interrupted folder move, for the person who wonders why sync waits.

import type {
  ConnectionSettings,
  MoveRecoveryView,
  SyncRule,
} from "../../core/model/connection-view";
import type { ConnectedSync } from "../sync/workspace-sync";

const longestKey = 65_536; // in UTF-16 units

type SavedMove = Pick<ConnectedSync, "config" | "folderState" | "pendingFolderMove">;

/**
 * Nothing while no move is pending. `normalizeSelections` checks rules as the settings do.
 * A saved move that can't be read is told and not thrown.
 */
export function syncMoveRecoveryView(
  client: SavedMove | null,
  settings: ConnectionSettings,
  normalizeSelections: (rules: unknown) => SyncRule[],
): MoveRecoveryView | null {
  if (!client?.folderState?.pendingMove) return null;
  try {
    return pendingView(client, settings, normalizeSelections);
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
  { origin, remoteFolder, selections }: ConnectionSettings,
  normalizeSelections: (rules: unknown) => SyncRule[],
): MoveRecoveryView {
  const { config, folderState } = client;
  const { namespace, selectionKey } = folderState!;
  const isOfSettings =
    config.origin === origin &&
    config.remoteFolder === remoteFolder &&
    namespace === remoteFolder &&
    selectionKey.length <= longestKey;
  if (!isOfSettings) throw new Error("The move belongs to other settings.");

  const move = client.pendingFolderMove();
  if (!move) throw new Error("The move doesn’t fit the saved folders.");
  const { source, destination, files, folders } = move;
  const originalSelections = normalizeSelections(JSON.parse(selectionKey));
  if (JSON.stringify(originalSelections) !== selectionKey)
    throw new Error("The saved rules are not in their normal form.");

  const below = (path: string) => path.slice(remoteFolder.length + 1);
  const selectionMismatch = JSON.stringify(selections) !== selectionKey;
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
