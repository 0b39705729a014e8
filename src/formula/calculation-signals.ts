// Two things are thrown during a calculation that are no failure of a formula: the
// end of the budget, and "calculate this cell first". Neither may ever become a
// value, so every catch inside a calculation begins with `passSignals(error)`.

import { isCalculationLimit } from "./calculation-budget";
import type { FormulaCell } from "./calculation/calculation-order";

/**
 * Thrown where formulas read each other too deeply for the call stack. The
 * outermost call calculates the cell on an empty stack and then starts again, so a
 * long chain of cells gives the same values wherever it is entered.
 */
export class CalculateFirst {
  constructor(readonly cell: FormulaCell) {}
}

function isSignal(error: unknown): boolean {
  return error instanceof CalculateFirst || isStackOverflow(error) || isCalculationLimit(error);
}

/** The call stack ended before the formula did. The calculation starts again from the cell it had reached. */
export function isStackOverflow(error: unknown): boolean {
  return error instanceof RangeError && error.message.includes("call stack");
}

/** Throws a signal again; any other failure is the caller's to handle. */
export function passSignals(error: unknown): void {
  if (isSignal(error)) throw error;
}
