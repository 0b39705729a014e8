// How macros reach the open workbook, and how their results come back into it.

import { flushSync } from "react-dom";
import { cellRange } from "../../../../workbook/edits/selection/cell-range";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import type { MacroFileEditor } from "../../ribbon/macros-ribbon-group";
import type { OpenWorkbook, Place } from "../open-workbook";

export function macroEditor(workbook: OpenWorkbook): MacroFileEditor {
  return {
    session: () => workbook.props.session,
    model: () => workbook.model,
    handOver: () => workbook.props.handOver(),
    showCopy: (view) => workbook.props.onProjectCopy(view),
    markUnsaved: () => workbook.props.onChange(workbook.model),
    context() {
      const { sheetIndex: activeSheet, activeCell, selectedRange } = workbook;
      const { start, end } = selectedRange;
      const selection = { ...start, lastRow: end.row, lastCol: end.col };
      return { activeSheet, activeCell, selection };
    },
    async apply(model, { changed, activeSheet, activeCell }) {
      if (changed) await workbook.applyEdit(() => model as WorkbookModel);
      // Whoever ran it on the selected cells may run the next one on them.
      if (activeSheet === workbook.sheetIndex && activeCell === workbook.activeCell) return;
      workbook.goTo({ ...sheetAt(workbook.model, activeSheet), ...cellAt(activeCell) });
    },
    closeDialog(restoreFocus) {
      // The grid can't take the keyboard before the dialog is gone.
      flushSync(() => workbook.showDialog(null));
      if (restoreFocus) workbook.focusGrid();
    },
  };
}

function sheetAt({ sheets }: WorkbookModel, index: unknown): Partial<Place> {
  return typeof index === "number" && sheets[index] ? { sheetIndex: index } : {};
}

function cellAt(address: unknown): Partial<Place> {
  try {
    const { count } = cellRange(String(address));
    return count === 1 ? { activeCell: String(address), selection: String(address) } : {};
  } catch {
    return {};
  }
}
