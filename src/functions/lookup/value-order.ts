// How SWITCH, XLOOKUP and XMATCH order two values. Values of different kinds are never
// equal, but a number and a text of digits have an order.

import type { ScalarValue } from "../../formula/types";
import { orderOfKind } from "../../formula/values/value-order";
import { plainNumber } from "../../formula/values/worksheet-values";

/** 0 for equal values, and -1 only where the first is less than the second. */
export function comparator(first: ScalarValue, second: ScalarValue): -1 | 0 | 1 {
  return valueOrder(first, second) ?? 1;
}

/** Undefined where there is no order, as between a number and a word. */
export function valueOrder(first: ScalarValue, second: ScalarValue): -1 | 0 | 1 | undefined {
  if (typeof first === typeof second) return Math.sign(orderOfKind(first, second)) as -1 | 0 | 1;
  const [one, other] = [plainNumber(first), plainNumber(second)];
  if (Number.isNaN(one) || Number.isNaN(other)) return undefined;
  return one < other ? -1 : 1;
}
