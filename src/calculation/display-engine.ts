// The calculator behind the grid. Its worksheet shows "Calculation paused" once the
// budget is spent, and a workbook that is opened read-only shows its stored values
// and calculates nothing. While it opens, nobody knows yet which of them it will be.

import type { CalculatorOptions, CreateWorkbookEngine, WorkbookEngine } from "../formula/types";
import type { WorksheetCell } from "../workbook/model/workbook-model";
import { createWorkbookEngine } from "./workbook-engine";

type DisplayOptions = CalculatorOptions & { editable?: boolean; isOpening?: boolean };

export function createDisplayEngine(
  sheets: Parameters<CreateWorkbookEngine>[0],
  currentName: string,
  options?: Parameters<CreateWorkbookEngine>[2],
  { editable = true, isOpening = false, ...calculator }: DisplayOptions = {},
): WorkbookEngine {
  const engine = createWorkbookEngine(sheets, currentName, options, calculator);
  const cells = sheets.find(({ name }) => name === currentName)?.cells;
  const evaluate: WorkbookEngine["evaluate"] = editable
    ? (formula, id) => engine.evaluateForDisplay(formula, id)
    : (formula, id) =>
        storedResult(cells?.[id]) ??
        (isOpening ? engine.evaluateForDisplay(formula, id) : "Calculation unavailable");
  return Object.create(engine, { evaluate: { value: evaluate } }) as WorkbookEngine;
}

/** Programs that don't calculate leave the result out, which reads as an empty number. */
function storedResult(cell: WorksheetCell | undefined) {
  return cell?.value === "" && cell.type === "number" ? undefined : cell?.value;
}
