// Opens the calculator of a workbook, at one of its worksheets.

import { CalculationBudget } from "../formula/calculation-budget";
import type { CalculatedModel, CalculatorOptions, WorksheetEngine } from "../formula/types";
import { Calculator } from "./calculator";
import { FinishedCells } from "./finished-cells";
import { CalculatedSheet } from "./calculated-sheet";

export function createWorksheetEngine(
  { sheets, date1904 = false, namedRanges = [] }: CalculatedModel,
  name: string,
  { budget = new CalculationBudget(), after }: CalculatorOptions = {},
): WorksheetEngine {
  if (!(budget instanceof CalculationBudget)) throw new Error("Use a local calculation budget.");
  const workbook = { sheets, namedRanges, date1904 };
  return new Calculator(workbook, budget, finishedBefore(after)).engine(name);
}

function finishedBefore(engine: WorksheetEngine | undefined): FinishedCells {
  return engine instanceof CalculatedSheet ? engine.calculator.past : new FinishedCells();
}
