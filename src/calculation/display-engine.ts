// The calculator behind the grid. Its worksheet shows "Calculation paused" once the
// budget is spent, and a workbook that is opened read-only shows its stored values
// and calculates nothing. While it opens, nobody knows yet which of them it will be.

import type { CalculatedModel, CalculatorOptions, WorksheetEngine } from "../formula/types";
import type { WorksheetCell } from "../workbook/model/workbook-model";
import { createWorksheetEngine } from "./worksheet-engine";

type DisplayOptions = CalculatorOptions & { editable?: boolean; isOpening?: boolean };

export function createDisplayEngine(
  workbook: CalculatedModel,
  name: string,
  { editable = true, isOpening = false, ...calculator }: DisplayOptions = {},
): WorksheetEngine {
  const engine = createWorksheetEngine(workbook, name, calculator);
  const cells = workbook.sheets.find((sheet) => sheet.name === name)?.cells;
  const evaluate: WorksheetEngine["evaluate"] = editable
    ? (formula, id) => engine.evaluateForDisplay(formula, id)
    : (formula, id) =>
        storedResult(cells?.[id]) ??
        (isOpening ? engine.evaluateForDisplay(formula, id) : "Calculation unavailable");
  return Object.create(engine, { evaluate: { value: evaluate } }) as WorksheetEngine;
}

/** Programs that don't calculate leave the result out, which reads as an empty number. */
function storedResult(cell: WorksheetCell | undefined) {
  return cell?.value === "" && cell.type === "number" ? undefined : cell?.value;
}
