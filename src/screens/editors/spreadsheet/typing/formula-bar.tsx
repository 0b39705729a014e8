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

/** Says why a formula can't be calculated. */
function Refusal() {
  const text = useWorkbook(({ cellEdit, values, activeCell, enteredCell }) => {
    if (cellEdit) return "";
    const ofEntry = enteredCell && values.refusal(enteredCell);
    return ofEntry ? `${enteredCell}: ${ofEntry}` : values.refusal(activeCell);
  });
  return (
    text && (
      <span className="refusal" title={text}>
        {text}
      </span>
    )
  );
}
