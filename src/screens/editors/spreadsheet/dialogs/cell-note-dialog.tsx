// Writes the note of a cell.

import { useMemo, useState } from "react";
import { setCellNote } from "../../../../workbook/edits/cells/set-cell-note";
import { longestNote, longestNoteAuthor } from "../../../../workbook/model/cell-note";
import type { CellNote } from "../../../../workbook/model/workbook-model";
import { FormDialog } from "../../dialogs/form-dialog";
import { TextField } from "../../dialogs/form-fields";
import { useUnfinished } from "../../dialogs/use-unfinished";
import type { OpenWorkbook } from "../open-workbook";

type CellNoteDialogProps = {
  address: string;
  /** The one that the cell has. */
  note: CellNote | undefined;
  /** Told what is being written. Null when it is nothing new. */
  onWrite: (note: CellNote | null) => void;
  /** As typed. */
  onApply: (note: CellNote) => Promise<void>;
  onClose: () => void;
};

const newNote: CellNote = { author: "Tamwick user", text: "" };

export function CellNoteDialog(props: CellNoteDialogProps) {
  const { address, note, onWrite, onApply, onClose } = props;
  const [author, setAuthor] = useState((note ?? newNote).author);
  const [text, setText] = useState((note ?? newNote).text);
  const written = useMemo(() => ({ author, text }), [author, text]);
  const isUnsaved = useUnfinished(
    text.trim() === "" || text === note?.text ? null : written,
    onWrite,
  );
  return (
    <FormDialog
      title={`Note for ${address}`}
      action="Save note"
      incomplete={!author.trim() || !text.trim()}
      onApply={() => onApply({ author, text })}
      onClose={onClose}
      isUnsaved={isUnsaved}
    >
      <TextField
        caption="Author"
        isCode
        maxLength={longestNoteAuthor}
        value={author}
        onChange={setAuthor}
      />
      <TextField
        caption="Note"
        lines={6}
        autoFocus
        maxLength={longestNote}
        value={text}
        onChange={setText}
      />
    </FormDialog>
  );
}

export function openCellNote(workbook: OpenWorkbook) {
  workbook.showDialog(() => (
    <CellNoteDialog
      address={workbook.activeCell}
      note={workbook.sheet.cells[workbook.activeCell]?.note}
      onWrite={(note) =>
        workbook.draftEdit(
          note &&
            ((model, { sheetIndex, activeCell }) =>
              setCellNote(model, sheetIndex, activeCell, note)),
        )
      }
      onApply={(note) =>
        workbook.submitEdit((model, { sheetIndex, activeCell }) =>
          setCellNote(model, sheetIndex, activeCell, note),
        )
      }
      onClose={() => workbook.showDialog(null)}
    />
  ));
}
