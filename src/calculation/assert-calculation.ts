// Makes sure that a workbook can be calculated at all.

import { knownEntryNames } from "../core/model/entry-names";
import type { AssertWorkbookCalculation } from "../formula/types";
import { createWorkbookEngine } from "./workbook-engine";

/**
 * Calculates every formula once and gives the calculator. Formulas may fail, which is
 * a value like any other; a workbook whose formulas cost more than one budget may not.
 */
export const assertWorkbookCalculation: AssertWorkbookCalculation = (model, options) => {
  const calculator = createWorkbookEngine(model.sheets, model.sheets[0]!.name, model, options);
  for (const { name, cells } of model.sheets) {
    const engine = calculator.forSheet(name);
    for (const address of knownEntryNames(cells) ?? Object.keys(cells)) {
      const { formula } = cells[address]!;
      if (formula) engine.evaluate(formula, address);
    }
  }
  return calculator;
};
