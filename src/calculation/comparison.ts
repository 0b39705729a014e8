// Compares two values of a formula. Numbers come before texts and texts before
// booleans; letter case does not matter.

import { comparedRange } from "../formula/refusal";
import type { ComparisonSign, FormulaValue, ScalarValue } from "../formula/types";
import { holdsFor, orderOfKind } from "../formula/values/value-order";
import { finiteResult, singleValue } from "../formula/values/worksheet-values";

/** An operand of a comparison. A blank cell equals 0, the empty text and FALSE. */
export type ComparisonOperand = { value: FormulaValue; blank?: boolean };

export function compareOperands(
  operator: ComparisonSign,
  left: ComparisonOperand,
  right: ComparisonOperand,
): boolean {
  const [one, other] = [comparedValue(left), comparedValue(right)];
  const first = left.blank ? (right.blank ? 0 : emptyLike(other)) : one;
  const second = right.blank ? (left.blank ? 0 : emptyLike(first)) : other;
  return compareValues(operator, first, second);
}

/** Other programs compare each cell of a range. One answer for all would go unnoticed. */
function comparedValue({ value }: ComparisonOperand): ScalarValue {
  const single = singleValue(value, comparedRange);
  return typeof single === "number" ? finiteResult(single) : single;
}

function emptyLike(value: ScalarValue): ScalarValue {
  if (typeof value === "boolean") return false;
  return typeof value === "string" ? "" : 0;
}

const ranks = { number: 0, string: 1, boolean: 2 };

function compareValues(operator: ComparisonSign, left: ScalarValue, right: ScalarValue) {
  const isOneKind = typeof left === typeof right;
  return holdsFor[operator](isOneKind ? orderOfKind(left, right) : rank(left) - rank(right));
}

function rank(value: ScalarValue): number {
  return ranks[typeof value as keyof typeof ranks];
}
