// Selects a range by its address. What is half typed selects nothing but the active cell.

import { useState } from "react";
import { cellName } from "../../../../formula/cell-address";
import { cellRange } from "../../../../workbook/edits/selection/cell-range";
import { capitalize } from "../../capitalize";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

export function RangeBox() {
  const workbook = useOpenWorkbook();
  const [isTyping, setTyping] = useState(false);
  const range = useWorkbook((workbook) => (isTyping ? workbook.selectionText : workbook.selection));

  function leave() {
    setTyping(false);
    try {
      const { start } = cellRange(workbook.selectionText);
      const first = cellName(start.row, start.col);
      workbook.selectRange(workbook.selection, first);
      workbook.scrollCellIntoView(first);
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
        value={range}
        spellCheck={false}
        onChange={({ target }) => workbook.selectRange(capitalize(target))}
        onKeyDown={({ key }) => {
          if (key === "Enter") workbook.focusGrid();
        }}
        onFocus={() => setTyping(true)}
        onBlur={leave}
      />
    </label>
  );
}
