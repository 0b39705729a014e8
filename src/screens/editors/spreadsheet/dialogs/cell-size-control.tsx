import { useState } from "react";
import { dataRange } from "../../../../formula/cell-address";
import type { ResizeRequest } from "../../../../workbook/edits/resize-cells";
import { failureMessage } from "../../../failure-message";
import { RibbonGroup } from "../../ribbon/ribbon";
import { RibbonButton } from "../../ribbon/ribbon-button";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { showCellSizeDialog } from "./show-dialogs";

/** The heights of rows and the widths of columns. */
export function CellSizeControl() {
  const workbook = useOpenWorkbook();
  const disabled = useWorkbook(({ isEditable }) => !isEditable);
  const [problem, setProblem] = useState<string>();

  function open(axis: ResizeRequest["axis"]) {
    try {
      dataRange(workbook.selection);
    } catch (failure) {
      return setProblem(failureMessage(failure));
    }
    setProblem(undefined);
    showCellSizeDialog(workbook, axis);
  }

  return (
    <RibbonGroup caption="Cell size" layout="lines">
      <RibbonButton label="Row Height…" disabled={disabled} onClick={() => open("row")} />
      <RibbonButton label="Column Width…" disabled={disabled} onClick={() => open("column")} />
      {problem && (
        <p className="ribbon-hint tall" role="alert">
          {problem}
        </p>
      )}
    </RibbonGroup>
  );
}
