// Makes sure that a workbook can be calculated at all.

import { knownEntryNames } from "../core/model/entry-names";
import { allAtOnce, type Steps } from "../core/model/steps";
import type { WorksheetEngine } from "../formula/types";
import type { WorkbookModel } from "../workbook/model/workbook-model";
import { createWorksheetEngine } from "./worksheet-engine";

const formulasInStep = 2_000;

/**
 * Calculates every formula once and gives the calculator. Formulas may fail, which is
 * a value like any other; a workbook whose formulas cost more than one budget may not.
 */
export function assertWorkbookCalculation(model: WorkbookModel): WorksheetEngine {
  return allAtOnce(calculationSteps(model));
}

/** The same with pauses. The model must not change meanwhile. `after` is as for every calculator. */
export function* calculationSteps(
  model: WorkbookModel,
  after?: WorksheetEngine,
): Steps<WorksheetEngine> {
  const calculator = createWorksheetEngine(model, model.sheets[0]!.name, { after });
  let calculated = 0;
  for (const { name, cells } of model.sheets) {
    const engine = calculator.forSheet(name);
    for (const address of knownEntryNames(cells) ?? Object.keys(cells)) {
      const { formula } = cells[address]!;
      if (!formula) continue;
      engine.evaluate(formula, address);
      if (++calculated % formulasInStep === 0) yield;
    }
  }
  return calculator;
}
