// Asks for the name and the place of a template made from the open file.

import { useState } from "react";
import type { DocumentKind } from "../../../../core/model/document-model";
import { useDialogWork } from "../../dialogs/dialog-work";
import { Modal } from "../../dialogs/modal";

type Target = "gallery" | "office";

type SaveAsTemplateDialogProps = {
  /** The proposed name. */
  initial: string;
  kind: DocumentKind;
  onClose: () => void;
  /** Closes the dialog itself once the template is saved. */
  onSave: (name: string, target: Target) => Promise<unknown>;
};

export function SaveAsTemplateDialog({
  initial,
  kind,
  onClose,
  onSave,
}: SaveAsTemplateDialogProps) {
  const [name, setName] = useState(initial);
  const [target, setTarget] = useState<Target>("gallery");
  const work = useDialogWork();
  const trimmed = name.trim();

  function submit(event: React.FormEvent) {
    event.preventDefault();
    if (!trimmed || work.isBusy) return;
    void work.run(async () => void (await onSave(trimmed, target)));
  }

  return (
    <Modal title="Save as template" onClose={onClose}>
      <form className="zezavav-form" onSubmit={submit}>
        <p>A copy will be kept in your Tamwick Templates folder. Your open file stays unchanged.</p>
        <label>
          Template name
          <input
            autoFocus
            maxLength={80}
            value={name}
            onFocus={(event) => event.target.select()}
            onChange={(event) => setName(event.target.value)}
          />
        </label>
        <label>
          Save to
          <select value={target} onChange={(event) => setTarget(event.target.value as Target)}>
            <option value="gallery">My template gallery</option>
            {kind !== "text" && (
              <option value="office">
                {kind === "workbook" ? "Excel template file (.xltx)" : "Word template file (.dotx)"}
              </option>
            )}
          </select>
        </label>
        <div className="dialog-actions">
          <button type="button" onClick={onClose}>
            Cancel
          </button>
          <button type="submit" className="primary" disabled={!trimmed || work.isBusy}>
            Save template
          </button>
        </div>
      </form>
    </Modal>
  );
}
