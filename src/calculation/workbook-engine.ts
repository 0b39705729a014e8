// Opens the calculator of a workbook.

import { CalculationBudget } from "../formula/calculation-budget";
import type { CreateWorkbookEngine, WorkbookEngine } from "../formula/types";
import { Calculator } from "./calculator";
import { FinishedCells } from "./finished-cells";
import { ZezavavEngine } from "./zezavav-engine";

export const createWorkbookEngine: CreateWorkbookEngine = (
  sheets,
  currentName,
  { date1904 = false, namedRanges = [] } = {},
  { budget = new CalculationBudget(), after } = {},
) => {
  if (!(budget instanceof CalculationBudget)) throw new Error("Use a local calculation budget.");
  const workbook = { sheets, namedRanges, date1904 };
  return new Calculator(workbook, budget, finishedBefore(after)).engine(currentName);
};

function finishedBefore(engine: WorkbookEngine | undefined): FinishedCells {
  return engine instanceof ZezavavEngine ? engine.calculator.past : new FinishedCells();
}
