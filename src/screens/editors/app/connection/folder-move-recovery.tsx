// Tells about a folder move that sync began and has not finished, and gives back
// the sync rules under which it began. Without those it can't be verified.

import { useState } from "react";
import type { MoveRecoveryView, SyncRule } from "../../../../core/model/connection-view";

type FolderMoveRecoveryProps = {
  value: MoveRecoveryView | null;
  disabled: boolean;
  onRestore: (rules: SyncRule[]) => void;
};

export function FolderMoveRecovery({ value, disabled, onRestore }: FolderMoveRecoveryProps) {
  const [isRestored, setRestored] = useState(false);
  if (!value) return null;
  const original =
    value.state !== "attention" && value.selectionMismatch ? value.originalSelections : undefined;
  return (
    <section className="folder-move" aria-label="Folder move recovery">
      <p role="status">{value.message}</p>
      {value.state !== "attention" && (
        <p>
          From <b>{value.source}</b> to <b>{value.destination}</b> · {value.fileCount} files ·{" "}
          {value.folderCount} folders
        </p>
      )}
      {original && (
        <>
          <button
            type="button"
            disabled={disabled}
            onClick={() => {
              onRestore(original.map((rule) => ({ ...rule })));
              setRestored(true);
            }}
          >
            Use original sync selections
          </button>
          <p>
            {isRestored
              ? "Review the selections below, then save connection settings to retry the move."
              : "Restore the original selections to verify this move before choosing new sync folders."}
          </p>
        </>
      )}
    </section>
  );
}
