// Shows and edits the content of the active cell as it is typed, never as it looks.

import { keepKeyboard } from "../../keep-keyboard";
import { useWorkbook } from "../use-workbook";
import { AllowedValues } from "./allowed-values";
import { CellText } from "./cell-editor";

export function FormulaBar() {
  const activeCell = useWorkbook((workbook) => workbook.activeCell);
  const text = useWorkbook((workbook) => workbook.cellEdit?.text ?? workbook.inputText());
  const isEditable = useWorkbook((workbook) => workbook.isEditable);
  return (
    <div className="formula-bar">
      <strong onMouseDown={keepKeyboard}>{activeCell}</strong>
      <span aria-hidden="true" onMouseDown={keepKeyboard}>
        fx
      </span>
      <CellText aria-label="Formula bar" text={text} origin="formula" disabled={!isEditable} />
      <AllowedValues />
      <Refusal />
    </div>
  );
}

function Refusal() {
  const reason = useWorkbook(({ cellEdit, values, activeCell }) =>
    cellEdit ? "" : values.refusal(activeCell),
  );
  return (
    reason && (
      <span className="formula-refusal" title={reason}>
        {reason}
      </span>
    )
  );
}
