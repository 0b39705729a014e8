// How macros reach the open workbook, and how their results come back into it.

import { cellRange } from "../../../../workbook/edits/selection/cell-range";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { MacrosRibbonGroup, type MacrosRibbonGroupProps } from "../../ribbon/macros-ribbon-group";
import type { OpenWorkbook, Place } from "../open-workbook";
import { useOpenWorkbook, useWorkbook } from "../use-workbook";

export function Macros() {
  const workbook = useOpenWorkbook();
  const session = useWorkbook(({ props }) => props.session);
  return <MacrosRibbonGroup session={session} {...macroCallbacks(workbook)} />;
}

export function macroCallbacks(
  workbook: OpenWorkbook,
): Required<Omit<MacrosRibbonGroupProps<WorkbookModel>, "session">> {
  return {
    getModel: () => workbook.model,
    getContext: () => ({ activeSheet: workbook.sheetIndex, activeCell: workbook.activeCell }),
    beforeRun: workbook.flush,
    async onApply(model, { changed, activeSheet, activeCell }) {
      if (changed) await workbook.applyEdit(() => model);
      workbook.goTo({ ...sheetAt(model, activeSheet), ...cellAt(activeCell) });
    },
    onProjectCopy: (view) => workbook.props.onProjectCopy(view),
    onReturnFocus: () => workbook.focusGrid(),
    report: (message) => workbook.report(message),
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
