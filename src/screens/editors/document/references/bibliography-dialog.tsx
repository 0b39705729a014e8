// Every source of the document, to be edited, and a way to add one.

import { Modal } from "../../dialogs/modal";
import type { Place } from "../model/document-summary";

type BibliographyDialogProps = {
  /** The first citation of each source. */
  citations: Place[];
  onEdit: (citation: Place) => void;
  onAdd: () => void;
  onClose: () => void;
};

export function BibliographyDialog(props: BibliographyDialogProps) {
  const { citations, onEdit, onAdd, onClose } = props;
  return (
    <Modal title="Edit bibliography" onClose={onClose}>
      <p>References are built from citations in this document.</p>
      {citations.length > 0 && (
        <ul className="bibliography-sources">
          {citations.map((citation) => (
            <li key={citation.node.attrs.key}>
              <button type="button" onClick={() => onEdit(citation)}>
                Edit {citation.node.attrs.author} · {citation.node.attrs.title}
              </button>
            </li>
          ))}
        </ul>
      )}
      <div className="dialog-actions">
        <button type="button" className="primary" onClick={onAdd}>
          Add citation
        </button>
      </div>
    </Modal>
  );
}
