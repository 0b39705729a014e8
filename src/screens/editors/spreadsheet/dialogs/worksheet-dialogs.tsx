// The dialogs that add, rename and delete worksheets.

import { useState } from "react";
import {
  addWorksheet,
  deleteWorksheet,
} from "../../../../workbook/edits/worksheets/add-and-delete";
import { renameWorksheet } from "../../../../workbook/edits/worksheets/rename-worksheet";
import { FormDialog } from "../../dialogs/form-dialog";
import { TextField } from "../../dialogs/form-fields";
import type { OpenWorkbook } from "../open-workbook";

const topLeft = { activeCell: "A1", selection: "A1" };

export function openNewWorksheet(workbook: OpenWorkbook) {
  workbook.showDialog(
    <WorksheetNameDialog
      title="New worksheet"
      action="Add worksheet"
      firstName={`Sheet${workbook.model.sheets.length + 1}`}
      onApply={(name) =>
        workbook.submitEdit(
          (model) => addWorksheet(model, name),
          ({ sheets }) => ({ sheetIndex: sheets.length - 1, ...topLeft }),
        )
      }
      onClose={() => workbook.showDialog(null)}
    />,
  );
}

export function openRenameWorksheet(workbook: OpenWorkbook) {
  workbook.showDialog(
    <WorksheetNameDialog
      title="Rename worksheet"
      action="Rename worksheet"
      firstName={workbook.sheet.name}
      onApply={(name) =>
        workbook.submitEdit((model, { sheetIndex }) => renameWorksheet(model, sheetIndex, name))
      }
      onClose={() => workbook.showDialog(null)}
    />,
  );
}

export function openDeleteWorksheet(workbook: OpenWorkbook) {
  const before = Math.max(workbook.sheetIndex - 1, 0);
  workbook.showDialog(
    <FormDialog
      title="Delete worksheet"
      action="Delete worksheet"
      onApply={() =>
        workbook.submitEdit((model, { sheetIndex }) => deleteWorksheet(model, sheetIndex), {
          sheetIndex: before,
          ...topLeft,
        })
      }
      onClose={() => workbook.showDialog(null)}
    >
      <p>
        Delete {workbook.sheet.name}? References to this worksheet will show #REF!. You can undo
        this change while the workbook remains open.
      </p>
    </FormDialog>,
  );
}

type WorksheetNameDialogProps = {
  title: string;
  action: string;
  firstName: string;
  onApply: (name: string) => Promise<void>;
  onClose: () => void;
};

function WorksheetNameDialog({ firstName, onApply, ...dialog }: WorksheetNameDialogProps) {
  const [name, setName] = useState(firstName);
  return (
    <FormDialog {...dialog} onApply={() => onApply(name)}>
      <TextField caption="Worksheet name" isCode maxLength={31} value={name} onChange={setName} />
    </FormDialog>
  );
}
