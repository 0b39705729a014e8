// Asks how many rows and columns a new table gets.

import { useState } from "react";
import { FormDialog, type Refusal } from "../../dialogs/form-dialog";
import { NumberField } from "../../dialogs/form-fields";
import { insertTable } from "../edits/insert-block";
import type { OpenDocument } from "../open-document";
import { applyFromDialog, closeDialog } from "./apply-from-dialog";
import { equalGrid } from "./equal-grid";

/**
 * Both limits are used twice: as the `max` of a number field, and in the check that marks the form
 * as incomplete.
 */
const mostRows = 30;
const mostColumns = 12;

type InsertTableDialogProps = {
  onInsert: (rows: number, columns: number) => Refusal;
  onClose: () => void;
};

function InsertTableDialog({ onInsert, onClose }: InsertTableDialogProps) {
  const [rows, setRows] = useState(3);
  const [columns, setColumns] = useState(3);
  // Accepts whole numbers from 1 to `most`. With 30 rows as the limit, 30 passes, while 0, 31, 2.5
  // and NaN all fail.
  const isCount = (value: number, most: number) =>
    Number.isInteger(value) && value >= 1 && value <= most;
  return (
    <FormDialog
      title="Insert table"
      action="Insert table"
      incomplete={!isCount(rows, mostRows) || !isCount(columns, mostColumns)}
      onApply={() => onInsert(rows, columns)}
      onClose={onClose}
    >
      <div className="field-grid">
        <NumberField
          caption="Rows"
          min={1}
          max={mostRows}
          step={1}
          value={rows}
          onChange={setRows}
        />
        <NumberField
          caption="Columns"
          min={1}
          max={mostColumns}
          step={1}
          value={columns}
          onChange={setColumns}
        />
      </div>
    </FormDialog>
  );
}

/**
 * The grid is worked out on applying, not on opening, from the page layout the document has then.
 * With 6.5 inches of text width, three columns share 9360 twips. Where `equalGrid` finds no widths
 * it gives undefined, which becomes null here, and the table is inserted without a grid of its
 * own.
 */
export function openInsertTable(document: OpenDocument): void {
  const { editor } = document;
  document.showDialog(
    <InsertTableDialog
      onInsert={(rows, columns) =>
        applyFromDialog(document, () =>
          insertTable(editor, rows, columns, {
            // Or a column without text would be too narrow to be clicked.
            wordTableGrid: equalGrid(columns, editor.state.doc.attrs.pageLayout) ?? null,
          }),
        )
      }
      onClose={() => closeDialog(document)}
    />,
  );
}
