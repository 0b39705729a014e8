// Tests the formula of a rule at one cell.

import { relativeFormula } from "../../formula/rewriting/relative-formula";

/**
 * Calculates a formula at this address. It may throw. A rule may read the very cell that
 * it formats, so the address alone is no id for the engine: see `validationEvaluator`.
 */
export type CellEvaluator = (formula: string, address: string) => unknown;

/** The formula as seen from another cell of the rule's range. */
export function formulaAt(rule: { ref: string; formula: string }, address: string): string {
  return relativeFormula(rule.formula, rule.ref.split(":")[0], address);
}

/** TRUE and numbers other than 0 match. A formula that fails does not. */
export function ruleMatches(
  rule: { ref: string; formula: string },
  address: string,
  evaluate?: CellEvaluator,
): boolean {
  if (!evaluate) return false;
  try {
    const result = evaluate(formulaAt(rule, address), address);
    return typeof result === "number" ? Number.isFinite(result) && result !== 0 : result === true;
  } catch {
    return false;
  }
}
