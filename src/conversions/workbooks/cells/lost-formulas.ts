// Finds formulas of another program that can't be calculated here as they were there. They
// would replace a good number by an error, so their cells keep the number alone.

import { createWorkbookEngine } from "../../../calculation/workbook-engine";
import type { WorkbookEngine } from "../../../formula/types";
import { isNotUnderstood, losesResult } from "../../../workbook/files/import/issues/check-results";
import { unreadReference } from "../../../workbook/files/import/issues/unread-references";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";

type Cells = Record<string, WorksheetCell>;

/** `arrayCells` are those of each worksheet that belong to array formulas. `lost` counts formulas. */
export function withoutLostFormulas(
  model: WorkbookModel,
  arrayCells: readonly ReadonlySet<string>[],
): { model: WorkbookModel; lost: number } {
  // Each formula is tried on the results that were stored. Otherwise one that is lost would
  // take all formulas with it that build on it.
  const results = model.sheets.map((sheet) => ({
    ...sheet,
    cells: mapFormulas(sheet.cells, resultAlone),
  }));
  const engine = createWorkbookEngine(results, results[0]!.name, model);
  let lost = 0;
  const sheets = model.sheets.map((sheet, index) => {
    const calculator = engine.forSheet(sheet.name);
    const cells = mapFormulas(sheet.cells, (cell, address) => {
      if (!arrayCells[index]!.has(address) && showsSameResult(cell, address, calculator))
        return cell;
      lost += 1;
      return resultAlone(cell);
    });
    return { ...sheet, cells };
  });
  return { model: lost > 0 ? { ...model, sheets } : model, lost };
}

function showsSameResult(cell: WorksheetCell, address: string, engine: WorkbookEngine): boolean {
  if (unreadReference(cell.formula!)) return false;
  const result = engine.evaluateForImport(cell.formula!, address);
  if (cell.type === "error" && typeof result.value === "object") return false;
  return !isNotUnderstood(cell, result) && !losesResult(cell, result);
}

function resultAlone({ formula: _, ...cell }: WorksheetCell): WorksheetCell {
  return cell;
}

function mapFormulas(
  cells: Cells,
  change: (cell: WorksheetCell, address: string) => WorksheetCell,
): Cells {
  const changed: Cells = {};
  for (const address in cells) {
    const cell = cells[address]!;
    changed[address] = cell.formula ? change(cell, address) : cell;
  }
  return changed;
}
