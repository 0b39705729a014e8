// Three things are thrown during a calculation that no function may turn into a value: the
// end of the budget, the calculator's own signal, and a refusal. So every catch inside a
// calculation begins with `passSignals(error)`.

import { isCalculationLimit } from "./calculation-budget";
import { Refusal } from "./refusal";

/** What the calculator throws to itself, through the formulas and functions in between. */
export abstract class CalculatorSignal {}

function isSignal(error: unknown): boolean {
  return (
    error instanceof CalculatorSignal ||
    error instanceof Refusal ||
    isStackOverflow(error) ||
    isCalculationLimit(error)
  );
}

/** The call stack ended before the formula did. The calculation starts again from the cell it had reached. */
export function isStackOverflow(error: unknown): boolean {
  return error instanceof RangeError && error.message.includes("call stack");
}

/** Throws a signal again; any other failure is the caller's to handle. */
export function passSignals(error: unknown): void {
  if (isSignal(error)) throw error;
}
