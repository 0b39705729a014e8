// Shows and edits the content of the active cell as it is typed, never as it looks.

import { sameValue } from "../../../../core/model/same-value";
import { keepKeyboard } from "../../keep-keyboard";
import { useWorkbook } from "../use-workbook";
import type { SheetValues } from "../values/sheet-values";
import { AllowedValues } from "./allowed-values";
import { CellText } from "./cell-editor";
import { misreadDecimal } from "./decimal-signs";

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
      <Remark />
    </div>
  );
}

/** Says why a formula can't be calculated, or which number in it was meant otherwise. */
function Remark() {
  const shown = useWorkbook(({ cellEdit, values, activeCell, enteredCell }) => {
    if (cellEdit) return remark(misreadDecimal(cellEdit.text));
    const ofEntry = enteredCell && saidOf(values, enteredCell);
    if (!ofEntry) return saidOf(values, activeCell);
    return { ...ofEntry, text: `${enteredCell}: ${ofEntry.text}` };
  }, sameValue);
  return (
    shown && (
      <span className={shown.isError ? "cell-remark error" : "cell-remark"} title={shown.text}>
        {shown.text}
      </span>
    )
  );
}

function saidOf(values: SheetValues, address: string) {
  const { formula = "" } = values.sheet.cells[address] ?? {};
  const refusal = values.refusal(address);
  return remark(refusal || misreadDecimal(formula), refusal !== "");
}

function remark(text: string, isError = false) {
  return text ? { text, isError } : undefined;
}
