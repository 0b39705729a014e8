// The earlier saved versions of a file. One of them opens as a file of its own, so
// that the current file and its unsaved edits stay as they are.

import { useEffect, useRef, useState } from "react";
import type { DocumentView, FileVersion } from "../../../../core/model/document-session";
import { dateAndExactTime } from "../../../date-and-time";
import { failureMessage } from "../../../failure-message";
import { kilobytes } from "../../../size-text";
import { zezavavRequest } from "../../../zezavav-request";
import { Modal } from "../../dialogs/modal";
import "./version-history-dialog.css";

type VersionHistoryDialogProps = {
  session: { id: string; name: string };
  onOpen: (view: DocumentView) => void;
  onClose: () => void;
};

export function VersionHistoryDialog({ session, onOpen, onClose }: VersionHistoryDialogProps) {
  const { id, name } = session;
  const [versions, setVersions] = useState<FileVersion[]>([]);
  const [isLoading, setLoading] = useState(true);
  const [isOpening, setOpening] = useState(false);
  const [error, setError] = useState("");
  // Raised when the dialog begins anew or goes: answers to older questions are dropped.
  const generation = useRef(0);

  useEffect(() => {
    const asked = (generation.current += 1);
    setVersions([]);
    setError("");
    setLoading(true);
    setOpening(false);
    void zezavavRequest("fileVersions", { id })
      .then(
        (versions) => asked === generation.current && setVersions(versions),
        (failure: unknown) => asked === generation.current && setError(failureMessage(failure)),
      )
      .then(() => asked === generation.current && setLoading(false));
    return () => void (generation.current += 1);
  }, [id]);

  async function openVersion(version: string) {
    const asked = generation.current;
    setOpening(true);
    setError("");
    try {
      const view = await zezavavRequest("fileVersionOpen", { id, version });
      if (asked !== generation.current) return;
      onOpen(view);
      onClose();
    } catch (failure) {
      if (asked !== generation.current) return;
      setError(failureMessage(failure));
      setOpening(false);
    }
  }

  const close = () => {
    if (!isOpening) onClose();
  };

  return (
    <Modal title={`Version history — ${name}`} onClose={close}>
      <p>
        Open an earlier saved version as a separate file. Your current file and unsaved work stay
        available.
      </p>
      {isLoading && <p role="status">Loading earlier versions…</p>}
      {isOpening && <p role="status">Opening a separate copy…</p>}
      {error && (
        <p className="field-error" role="alert">
          {error}
        </p>
      )}
      {!isLoading && versions.length === 0 && (
        <p className="field-hint">No earlier saved versions are available for this file.</p>
      )}
      {versions.length > 0 && (
        <ul className="file-versions">
          {versions.map(({ id: version, created, bytes }) => (
            <li key={version}>
              <div>
                <strong>{dateAndExactTime.format(created)}</strong>
                <small>{kilobytes(bytes)}</small>
              </div>
              <button type="button" disabled={isOpening} onClick={() => void openVersion(version)}>
                Open separate copy
              </button>
            </li>
          ))}
        </ul>
      )}
      <div className="dialog-actions">
        <button type="button" disabled={isOpening} onClick={close}>
          Close
        </button>
      </div>
    </Modal>
  );
}
