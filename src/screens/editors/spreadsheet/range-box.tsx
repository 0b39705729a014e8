// Selects a range by its address. What is half typed selects nothing but the active cell.

import { cellName } from "../../../formula/cell-address";
import { cellRange } from "../../../workbook/edits/cell-range";
import { useOpenWorkbook, useWorkbook } from "./use-workbook";

export function RangeBox() {
  const workbook = useOpenWorkbook();
  const selection = useWorkbook((workbook) => workbook.selection);

  function leave() {
    try {
      const { start } = cellRange(workbook.selection);
      workbook.selectRange(workbook.selection, cellName(start.row, start.col));
    } catch (failure) {
      workbook.report(failure);
      workbook.selectRange(workbook.activeCell);
    }
  }

  return (
    <label className="range-box">
      <span>Range</span>
      <input
        aria-label="Selected range"
        value={selection}
        spellCheck={false}
        onChange={({ target }) => workbook.selectRange(target.value.toUpperCase())}
        onBlur={leave}
      />
    </label>
  );
}
