// Where a value stands in an area. Cells under a rule such as "=COUNTIF($A$1:$A$9999,A1)>1"
// all ask the same area, and would each go through all of it. So the second one makes an
// index that the others use.

import type { OperandResult, ScalarValue } from "../../formula/types";
import { decimalNumber } from "../../formula/values/worksheet-values";

type Places = ReadonlyMap<ScalarValue, readonly number[]>;

const known = new WeakMap<readonly OperandResult[], Places | "asked once">();

/**
 * The places of the cells that hold this number, text or boolean, counted from 0, or undefined
 * where nobody has asked for these cells before. Letter case doesn't matter, and a text of
 * digits counts as its number, too.
 */
export function placesOf(
  items: readonly OperandResult[],
  wanted: ScalarValue,
): readonly number[] | undefined {
  let places = known.get(items);
  if (!places) {
    known.set(items, "asked once");
    return undefined;
  }
  if (places === "asked once") known.set(items, (places = indexOf(items)));
  return places.get(typeof wanted === "string" ? wanted.toUpperCase() : wanted) ?? [];
}

function indexOf(items: readonly OperandResult[]): Places {
  const places = new Map<ScalarValue, number[]>();
  const add = (key: ScalarValue, place: number) => {
    const found = places.get(key);
    if (found) found.push(place);
    else places.set(key, [place]);
  };
  for (const [place, { value, blank }] of items.entries()) {
    if (value === undefined || blank) continue;
    add(typeof value === "string" ? value.toUpperCase() : value, place);
    const number = typeof value === "string" ? decimalNumber(value) : undefined;
    if (number !== undefined) add(number, place);
  }
  return places;
}
