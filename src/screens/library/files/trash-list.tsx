// What is in the Trash, newest first. Opening it settles what a crash interrupted, which may
// take a moment.

import { useEffect, useState } from "react";
import { inWrittenOrder, strangersLine } from "../../../core/model/text/strangers-text";
import type { TrashEntry, TrashList as Trash } from "../../../core/model/workspace-files";
import { Modal } from "../../editors/dialogs/modal";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";
import { EntryIcon } from "./entry-icon";

type TrashListProps = {
  onRestore: (entry: TrashEntry) => void;
  onClose: () => void;
};

export function TrashList({ onRestore, onClose }: TrashListProps) {
  const [trash, setTrash] = useState<Trash>();
  const [failure, setFailure] = useState("");
  const isLoading = !trash && !failure;

  useEffect(() => {
    let isOpen = true;
    zezavavRequest("workspaceTrash").then(
      (trash) => isOpen && setTrash(trash),
      (failure: unknown) => isOpen && setFailure(failureMessage(failure)),
    );
    return () => void (isOpen = false);
  }, []);

  const issues = trash?.issues.join(", ");
  const problem =
    failure ||
    (issues &&
      `An interrupted operation needs attention. Your files are preserved. Reference: ${issues}`);
  return (
    <Modal title="Tamwick Trash" onClose={onClose} isBusy={isLoading} shown={failure}>
      {problem && (
        <p className="field-error" role="alert">
          {problem}
        </p>
      )}
      {trash?.items.length === 0 && <p className="field-hint">Tamwick Trash is empty.</p>}
      {trash && trash.items.length > 0 && (
        <ul className="kept-list">
          {trash.items.map((entry) => (
            <li key={entry.id}>
              <EntryIcon {...entry} />
              <div>
                <strong id={entry.id}>{strangersLine(entry.name)}</strong>
                <small>{inWrittenOrder(entry.original)}</small>
                {entry.incomplete && (
                  <small>
                    Incomplete copy from an interrupted operation. Verify its contents before using
                    it.
                  </small>
                )}
              </div>
              <button type="button" aria-describedby={entry.id} onClick={() => onRestore(entry)}>
                Restore
              </button>
            </li>
          ))}
        </ul>
      )}
    </Modal>
  );
}
