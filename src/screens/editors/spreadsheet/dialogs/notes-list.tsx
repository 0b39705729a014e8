// Every note of a worksheet. Each leads to its cell.

import { flushSync } from "react-dom";
import type { WorksheetModel } from "../../../../workbook/model/workbook-model";
import { Modal } from "../../dialogs/modal";
import type { OpenWorkbook } from "../open-workbook";
import { openCellNote } from "./cell-note-dialog";

type NotesListProps = {
  sheet: WorksheetModel;
  onOpen: (address: string) => void;
  onClose: () => void;
};

function NotesList({ sheet, onOpen, onClose }: NotesListProps) {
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

export function openNotesList(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <NotesList
      sheet={workbook.sheet}
      onOpen={(address) => {
        // Closed first, the list gives the keyboard back to where it was.
        flushSync(() => workbook.showDialog(null));
        workbook.selectCell(address);
        workbook.scrollCellIntoView(address);
        openCellNote(workbook);
      }}
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
