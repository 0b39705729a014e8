import { dataRange } from "../../../../formula/cell-address";
import type { ResizeRequest } from "../../../../workbook/edits/rows-and-columns/resize-cells";
import { RibbonGroup } from "../../ribbon/ribbon";
import { RibbonButton } from "../../ribbon/ribbon-button";
import { openCellSize } from "../dialogs/cell-size-dialog";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";
import { useControlProblem } from "./control-problem";

/** The heights of rows and the widths of columns. */
export function CellSizeControl() {
  const workbook = useOpenWorkbook();
  const disabled = useWorkbook(({ isEditable }) => !isEditable);
  const [problem, showProblem] = useControlProblem();

  function open(axis: ResizeRequest["axis"]) {
    try {
      dataRange(workbook.selection);
    } catch (failure) {
      return showProblem(failure);
    }
    showProblem();
    openCellSize(workbook, axis);
  }

  return (
    <RibbonGroup caption="Cell size" layout="lines">
      <RibbonButton label="Row Height…" disabled={disabled} onClick={() => open("row")} />
      <RibbonButton label="Column Width…" disabled={disabled} onClick={() => open("column")} />
      {problem}
    </RibbonGroup>
  );
}
