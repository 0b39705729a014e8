// Compares two values of a formula. Numbers come before texts and texts before
// booleans; letter case does not matter.

import type { ComparisonSign, FormulaValue } from "../formula/types";

/** An operand of a comparison. A blank cell equals 0, the empty text and FALSE. */
export type ComparisonOperand = { value: FormulaValue; blank?: boolean };

export function compareOperands(
  operator: ComparisonSign,
  left: ComparisonOperand,
  right: ComparisonOperand,
): boolean {
  const first = left.blank ? (right.blank ? 0 : emptyLike(right.value)) : left.value;
  const second = right.blank ? (left.blank ? 0 : emptyLike(first)) : right.value;
  return compareValues(operator, first, second);
}

function emptyLike(value: FormulaValue): FormulaValue {
  if (typeof value === "boolean") return false;
  return typeof value === "string" ? "" : 0;
}

const ranks = { number: 0, string: 1, boolean: 2 };

function compareValues(operator: ComparisonSign, left: FormulaValue, right: FormulaValue) {
  if (typeof left === "object" || typeof right === "object")
    return isOrdered(operator, false, orderable(left), orderable(right));
  if (typeof left !== typeof right)
    return isOrdered(operator, false, ranks[kind(left)], ranks[kind(right)]);
  if (typeof left === "string") {
    const [first, second] = [left.toLowerCase(), String(right).toLowerCase()];
    return isOrdered(operator, first === second, first, second);
  }
  return isOrdered(operator, left === right, left, right);
}

function kind(value: FormulaValue) {
  return typeof value as keyof typeof ranks;
}

/** A list is never equal to anything and is ordered by the text of its elements. */
function orderable(value: FormulaValue): string | number | boolean {
  return typeof value === "object" ? String(value) : value;
}

/** Two texts are ordered by code unit, anything else by number. */
function isOrdered(
  operator: ComparisonSign,
  isEqual: boolean,
  left: string | number | boolean,
  right: string | number | boolean,
): boolean {
  switch (operator) {
    case "=":
      return isEqual;
    case "<>":
      return !isEqual;
    case "<":
      return left < right;
    case ">":
      return left > right;
    case "<=":
      return isEqual || left < right;
    case ">=":
      return isEqual || left > right;
  }
}
