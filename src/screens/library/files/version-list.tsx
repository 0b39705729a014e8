// The earlier versions of a file of any kind, newest first. One of them is copied to a file of
// its own, so that the current one stays as it is.

import { useEffect, useState } from "react";
import type { FileVersion } from "../../../core/model/document-session";
import type { WorkspaceEntry } from "../../../core/model/workspace-files";
import { dateAndExactTime } from "../../date-and-time";
import { Modal } from "../../editors/dialogs/modal";
import { failureMessage } from "../../failure-message";
import { zezavavRequest } from "../../zezavav-request";
import { sizeText } from "../../size-text";

type VersionListProps = {
  row: WorkspaceEntry;
  onCopy: (version: string) => void;
  onClose: () => void;
};

export function VersionList({ row, onCopy, onClose }: VersionListProps) {
  const [versions, setVersions] = useState<FileVersion[]>();
  const [failure, setFailure] = useState("");

  useEffect(() => {
    let isOpen = true;
    zezavavRequest("workspaceVersions", { path: row.path! }).then(
      (versions) => isOpen && setVersions(versions),
      (failure: unknown) => isOpen && setFailure(failureMessage(failure)),
    );
    return () => void (isOpen = false);
  }, [row]);

  return (
    <Modal title="Earlier versions" onClose={onClose} shown={failure}>
      <p className="entry-path">{row.name}</p>
      {failure && (
        <p className="field-error" role="alert">
          {failure}
        </p>
      )}
      {versions?.length === 0 && (
        <p className="field-hint">No earlier saved versions are available for this file.</p>
      )}
      {versions && versions.length > 0 && (
        <ul className="kept-list">
          {versions.map(({ id, created, bytes }) => (
            <li key={id}>
              <div>
                <strong id={id}>{dateAndExactTime.format(created)}</strong>
                <small>{sizeText(bytes)}</small>
              </div>
              <button type="button" aria-describedby={id} onClick={() => onCopy(id)}>
                Save a copy
              </button>
            </li>
          ))}
        </ul>
      )}
    </Modal>
  );
}
