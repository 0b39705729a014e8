// Asked before a file with unsaved changes closes.

import { useState } from "react";
import { strangersLine } from "../../../../core/model/text/strangers-text";
import { Modal } from "../../dialogs/modal";
import { useApp } from "../app-context";

type CloseQuestionProps = {
  id: string;
  /** Why the latest changes have no recovery draft, or empty. */
  problem: string;
};

export function CloseQuestion({ id, problem }: CloseQuestionProps) {
  const app = useApp();
  const [isBusy, setBusy] = useState(false);

  function answer(work: () => Promise<unknown>) {
    setBusy(true);
    void work().finally(() => setBusy(false));
  }

  return (
    <Modal title="Keep your changes" onClose={() => app.cancelClose()} shown={problem}>
      <p>Save changes to {strangersLine(app.files.get(id)?.name)}?</p>
      {problem && (
        <p className="field-error" role="alert">
          {problem}
        </p>
      )}
      <div className="dialog-actions">
        <button
          type="button"
          disabled={isBusy}
          onClick={() => answer(() => app.close(id, "discard"))}
        >
          No, don’t save
        </button>
        <button
          type="button"
          disabled={isBusy}
          onClick={() => answer(() => app.close(id, "keepDraft"))}
        >
          Keep recovery draft
        </button>
        <button type="button" onClick={() => app.cancelClose()}>
          Cancel
        </button>
        <button
          type="button"
          className="primary"
          autoFocus
          disabled={isBusy}
          onClick={() => answer(() => app.saveAndClose(id))}
        >
          Save file
        </button>
      </div>
    </Modal>
  );
}
