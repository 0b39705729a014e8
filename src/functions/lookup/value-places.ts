// Where a value stands among cells. Formulas of a column all look into the same list, and
// would each go through all of it.

import type { CellList, ScalarValue } from "../../formula/types";
import { decimalNumber } from "../../formula/values/worksheet-values";
import { alongCells, countBelow } from "../arguments/along-cells";

/** The same for texts that differ in nothing but letter case. */
export function textKey(text: string): string {
  return text.toLowerCase().toUpperCase();
}

/**
 * The same for values that may count as equal. A text of digits has that of its number, which
 * some functions tell apart and others don't.
 */
function valueKey(value: ScalarValue): ScalarValue {
  return typeof value === "string" ? (decimalNumber(value) ?? textKey(value)) : value;
}

const placesByValue = alongCells(
  () => new Map<ScalarValue, number[]>(),
  (places, { value }, place) => {
    if (value === undefined) return; // an error
    const key = valueKey(value);
    const found = places.get(key);
    if (found) found.push(place);
    else places.set(key, [place]);
  },
);

/** The places, counted from 0, of all cells that may equal this value. */
export function placesOf(list: CellList, wanted: ScalarValue): readonly number[] {
  const places = placesByValue(list).get(valueKey(wanted)) ?? [];
  const count = countBelow(places, list.count);
  return count === places.length ? places : places.slice(0, count);
}
