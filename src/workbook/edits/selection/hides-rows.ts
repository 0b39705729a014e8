// Whether the filter hides rows of an area, where an edit would change cells that nobody sees.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import type { CellRectangle } from "../../../formula/cell-address";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { filteredRows } from "../../rules/filter";

export function hidesRows(
  model: WorkbookModel,
  sheet: WorksheetModel,
  { start, end }: CellRectangle,
): boolean {
  if (!sheet.autoFilter) return false;
  const engine = createWorksheetEngine(model, sheet.name);
  const hidden = filteredRows(sheet, (address) => {
    const { formula, value = "" } = sheet.cells[address] ?? {};
    return formula ? engine.evaluate(formula, address) : value;
  });
  return [...hidden].some((row) => row >= start.row && row <= end.row);
}
