// Finds formulas of another program that can't be calculated here. They would replace a good value
// by an error, so their cells keep the value alone.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import type { WorksheetEngine } from "../../../formula/types";
import { mapFormulas } from "../../../workbook/gate/spare-results";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";

type ArrayCells = readonly ReadonlySet<string>[];

/**
 * `arrayCells` are those of each worksheet that belong to array formulas. `lost` counts
 * formulas. A calculator that comes back has been through all formulas of the model.
 */
export function withoutLostFormulas(
  model: WorkbookModel,
  arrayCells: ArrayCells,
): { model: WorkbookModel; lost: number; calculated?: WorksheetEngine } {
  const calculated = createWorksheetEngine(model, model.sheets[0]!.name);
  if (withoutErrors(model, arrayCells, calculated).lost === 0)
    return { model, lost: 0, calculated };
  // Each formula is tried on the results that were stored. Otherwise one that is lost would
  // take all formulas with it that build on it.
  const sheets = model.sheets.map((sheet) => ({
    ...sheet,
    cells: mapFormulas(sheet.cells, (cell) => {
      const { formula: _, ...result } = cell;
      return cell.value === undefined ? cell : result;
    }),
  }));
  const onResults = createWorksheetEngine({ ...model, sheets }, sheets[0]!.name);
  let kept = withoutErrors(model, arrayCells, onResults);
  // Formulas that lead back to themselves fail only where they are calculated together.
  for (;;) {
    const calculated = createWorksheetEngine(kept.model, sheets[0]!.name);
    const { model, lost } = withoutErrors(kept.model, arrayCells, calculated);
    if (lost === 0) return { ...kept, calculated };
    kept = { model, lost: kept.lost + lost };
  }
}

function withoutErrors(model: WorkbookModel, arrayCells: ArrayCells, calculator: WorksheetEngine) {
  let lost = 0;
  const sheets = model.sheets.map((sheet, at) => {
    const engine = calculator.forSheet(sheet.name);
    const cells = mapFormulas(sheet.cells, (cell, address) => {
      const { formula, ...result } = cell;
      if (cell.value === undefined) return cell; // without its formula, nothing would be left
      if (!arrayCells[at]!.has(address)) {
        const { value, error, hasUnknownName } = engine.evaluateResult(formula!, address);
        const heldError = cell.type === "error" || cell.value === "#CIRCULAR!"; // a text in files
        if ((heldError && value !== "#ERROR!") || !(error || hasUnknownName)) return cell;
      }
      lost += 1;
      return result;
    });
    return { ...sheet, cells };
  });
  return { model: { ...model, sheets }, lost };
}
