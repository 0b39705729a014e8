// Compares a cell's value with the limits of a rule, the same way for filters,
// conditional formats and entry checks.

import { numberOrder, textKey } from "../../formula/values/value-order";
import type { ComparisonOperator, NumericOperator } from "../model/data-rules";

/** In the order in which dialogs list them. */
export const numericOperators: readonly NumericOperator[] = [
  "equal",
  "notEqual",
  "greaterThan",
  "greaterThanOrEqual",
  "lessThan",
  "lessThanOrEqual",
  "between",
  "notBetween",
];

export const comparisonOperators: readonly ComparisonOperator[] = [
  ...numericOperators,
  "contains",
  "notContains",
  "startsWith",
  "blank",
  "notBlank",
];

/**
 * The number that a value stands for in a rule. " 12 " and "0x10" are numbers and so
 * are spaces, which give 0; "1,000" and "12%" are not, nor are TRUE and FALSE.
 */
export function numericReading(value: unknown): number | undefined {
  if (typeof value === "number") return Number.isFinite(value) ? value : undefined;
  if (typeof value !== "string" || value === "") return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/** The text by which values are compared when letter case does not matter. */
export function foldedText(value: unknown): string {
  return textKey(String(value ?? ""));
}

/** No wildcards: an asterisk stands for itself. */
export function matchesComparison(
  value: unknown,
  operator: ComparisonOperator,
  values: readonly string[] = [],
): boolean {
  const [first, second] = values;
  switch (operator) {
    case "blank":
      return isBlank(value);
    case "notBlank":
      return !isBlank(value);
    case "contains":
      return foldedText(value).includes(foldedText(first));
    case "notContains":
      return !foldedText(value).includes(foldedText(first));
    case "startsWith":
      return foldedText(value).startsWith(foldedText(first));
    case "equal":
      return isEqual(value, first);
    case "notEqual":
      return !isEqual(value, first);
    case "greaterThan":
      return order(value, first) > 0;
    case "greaterThanOrEqual":
      return order(value, first) >= 0;
    case "lessThan":
      return order(value, first) < 0;
    case "lessThanOrEqual":
      return order(value, first) <= 0;
    case "between":
      return order(value, first) >= 0 && order(value, second) <= 0;
    case "notBetween":
      return hasNumbers(first, second) && (order(value, first) < 0 || order(value, second) > 0);
    default:
      return false; // rules of stored files that were never checked
  }
}

function isBlank(value: unknown): boolean {
  return value == null || value === "";
}

function isEqual(value: unknown, limit: string | undefined): boolean {
  const numbers = order(value, limit);
  return Number.isNaN(numbers) ? foldedText(value) === foldedText(limit) : numbers === 0;
}

/** Below, at or above zero as the value is to its limit; NaN unless both are numbers. */
function order(value: unknown, limit: string | undefined): number {
  const number = numericReading(value);
  const other = number === undefined ? undefined : numericReading(limit);
  if (number === undefined || other === undefined) return NaN;
  return numberOrder(number, other);
}

function hasNumbers(...limits: (string | undefined)[]): boolean {
  return limits.every((limit) => numericReading(limit) !== undefined);
}
