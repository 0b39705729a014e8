// Every note of a worksheet. Each leads to its cell.

import type { WorksheetModel } from "../../../../workbook/model/workbook-model";
import { Modal } from "../../dialogs/modal";

type NotesListProps = {
  sheet: WorksheetModel;
  onOpen: (address: string) => void;
  onClose: () => void;
};

export function NotesList({ sheet, onOpen, onClose }: NotesListProps) {
  const notes = Object.entries(sheet.cells).filter(([, { note }]) => note);
  return (
    <Modal title="Worksheet notes" onClose={onClose}>
      {notes.length === 0 ? (
        <p>This worksheet has no notes.</p>
      ) : (
        <div>
          <ul className="entry-list">
            {notes.map(([address, { note }]) => (
              <li key={address} className="worksheet-note">
                <button type="button" className="quiet" onClick={() => onOpen(address)}>
                  {`${address} · ${note!.author}`}
                </button>
                <p>{note!.text}</p>
              </li>
            ))}
          </ul>
        </div>
      )}
    </Modal>
  );
}
