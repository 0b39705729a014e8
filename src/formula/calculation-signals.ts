// Two things are thrown during a calculation that are no failure of a formula: the
// end of the budget, and the calculator's own signal. Neither may ever become a
// value, so every catch inside a calculation begins with `passSignals(error)`.

import { isCalculationLimit } from "./calculation-budget";

/** What the calculator throws to itself, through the formulas and functions in between. */
export abstract class CalculatorSignal {}

function isSignal(error: unknown): boolean {
  return error instanceof CalculatorSignal || isStackOverflow(error) || isCalculationLimit(error);
}

/** The call stack ended before the formula did. The calculation starts again from the cell it had reached. */
export function isStackOverflow(error: unknown): boolean {
  return error instanceof RangeError && error.message.includes("call stack");
}

/** Throws a signal again; any other failure is the caller's to handle. */
export function passSignals(error: unknown): void {
  if (isSignal(error)) throw error;
}
