// Checks the two kinds of conditions that rules are made of: a comparison with its
// limits, and a formula.

import { isLine, isRecord } from "../model/checks";
import type { Comparison } from "../model/data-rules";
import { comparisonOperators, numericOperators, numericReading } from "./comparison";

const longestFormula = 8192; // with its "="
const longestValue = 255;

export function checkFormula(rule: { formula?: unknown }): void {
  if (!isLine(rule.formula, longestFormula) || !rule.formula.startsWith("="))
    throw new Error("Enter a formula beginning with =.");
}

export function checkComparison(rule: unknown): void {
  const { operator, values } = isRecord(rule) ? rule : {};
  if (
    !isOneOf(comparisonOperators, operator) ||
    !Array.isArray(values) ||
    values.length !== valueCount(operator) ||
    !values.every((value) => isLine(value, longestValue))
  )
    throw new Error("Choose a valid comparison and its values.");
  if (!isOrdered(operator)) return;
  const [first, second = first] = values.map(numericReading);
  if (first === undefined || values.map(numericReading).includes(undefined) || first > second!)
    throw new Error("Use numeric comparison limits in ascending order.");
}

export function isOneOf<Value>(list: readonly Value[], value: unknown): value is Value {
  return list.includes(value as Value);
}

/** How many values the operator compares with. */
export function valueCount(operator: Comparison["operator"]): number {
  if (operator === "blank" || operator === "notBlank") return 0;
  return operator === "between" || operator === "notBetween" ? 2 : 1;
}

/** Whether the limits must be numbers; equality takes any text. */
function isOrdered(operator: Comparison["operator"]): boolean {
  return isOneOf(numericOperators, operator) && operator !== "equal" && operator !== "notEqual";
}
