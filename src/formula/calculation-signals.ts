// Two things are thrown during a calculation that are no failure of a formula: the
// end of the budget, and "calculate this cell first". Neither may ever become a
// value, so every catch inside a calculation begins with `passSignals(error)`.

import { isCalculationLimit } from "./calculation-budget";

/**
 * Thrown where formulas read each other too deeply for the call stack. The
 * outermost call calculates the named cell on an empty stack and then starts
 * again, so a long chain of cells gives the same values wherever it is entered.
 */
export class CalculateFirst {
  constructor(
    readonly sheet: string,
    readonly address: string,
  ) {}
}

export function isSignal(error: unknown): boolean {
  return error instanceof CalculateFirst || isCalculationLimit(error);
}

/** Throws a signal again; any other failure is the caller's to handle. */
export function passSignals(error: unknown): void {
  if (isSignal(error)) throw error;
}
