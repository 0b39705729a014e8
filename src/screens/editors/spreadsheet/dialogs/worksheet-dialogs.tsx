// The dialogs that add, rename and delete worksheets.

import { useState } from "react";
import {
  addWorksheet,
  deleteWorksheet,
} from "../../../../workbook/edits/worksheets/add-and-delete";
import { renameWorksheet } from "../../../../workbook/edits/worksheets/rename-worksheet";
import { Modal } from "../../dialogs/modal";
import type { NextPlace, OpenWorkbook, WorkbookEdit } from "../open-workbook";

const topLeft = { activeCell: "A1", selection: "A1" };

export function openNewWorksheet(workbook: OpenWorkbook) {
  workbook.showDialog(
    <WorksheetNameDialog
      title="New worksheet"
      action="Add worksheet"
      firstName={`Sheet${workbook.model.sheets.length + 1}`}
      onClose={() => workbook.showDialog(null)}
      onApply={(name) =>
        applyAndClose(
          workbook,
          (model) => addWorksheet(model, name),
          ({ sheets }) => ({ sheetIndex: sheets.length - 1, ...topLeft }),
        )
      }
    />,
  );
}

export function openRenameWorksheet(workbook: OpenWorkbook) {
  workbook.showDialog(
    <WorksheetNameDialog
      title="Rename worksheet"
      action="Rename worksheet"
      firstName={workbook.sheet.name}
      onClose={() => workbook.showDialog(null)}
      onApply={(name) =>
        applyAndClose(workbook, (model, { sheetIndex }) => renameWorksheet(model, sheetIndex, name))
      }
    />,
  );
}

export function openDeleteWorksheet(workbook: OpenWorkbook) {
  const { sheetIndex } = workbook;
  const close = () => workbook.showDialog(null);
  const apply = () =>
    applyAndClose(workbook, (model, place) => deleteWorksheet(model, place.sheetIndex), {
      sheetIndex: Math.max(sheetIndex - 1, 0),
      ...topLeft,
    });
  workbook.showDialog(
    <Modal title="Delete worksheet" onClose={close}>
      <p>
        Delete {workbook.sheet.name}? References to this worksheet will show #REF!. You can undo
        this change while the workbook remains open.
      </p>
      <div className="dialog-actions">
        <button type="button" onClick={close}>
          Cancel
        </button>
        <button type="button" className="primary" onClick={() => void apply()}>
          Delete worksheet
        </button>
      </div>
    </Modal>,
  );
}

/** A refusal is in the notice line, and the dialog stays as it is. */
async function applyAndClose(workbook: OpenWorkbook, edit: WorkbookEdit, next?: NextPlace) {
  try {
    await workbook.submitEdit(edit, next);
    workbook.showDialog(null);
  } catch {
    // Reported.
  }
}

type WorksheetNameDialogProps = {
  title: string;
  action: string;
  firstName: string;
  onClose: () => void;
  onApply: (name: string) => Promise<void>;
};

function WorksheetNameDialog(props: WorksheetNameDialogProps) {
  const { title, action, firstName, onClose, onApply } = props;
  const [name, setName] = useState(firstName);
  return (
    <Modal title={title} onClose={onClose}>
      <form
        className="zezavav-form"
        onSubmit={(event) => {
          event.preventDefault();
          void onApply(name);
        }}
      >
        <label>
          <span>Worksheet name</span>
          <input
            value={name}
            maxLength={31}
            onChange={({ target }) => setName(target.value)}
            autoFocus
            onFocus={({ target }) => target.select()}
          />
        </label>
        <div className="dialog-actions">
          <button type="button" onClick={onClose}>
            Cancel
          </button>
          <button type="submit" className="primary">
            {action}
          </button>
        </div>
      </form>
    </Modal>
  );
}
