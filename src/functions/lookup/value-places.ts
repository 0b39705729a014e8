// Where a value stands among cells. Formulas of a column all look into the same list, and
// would each go through all of it.

import type { CellList, ScalarValue } from "../../formula/types";
import { firstDigits, isSameNumber, numberKeys } from "../../formula/values/same-number";
import { textKey } from "../../formula/values/value-order";
import { decimalNumber } from "../../formula/values/worksheet-values";
import { alongCells } from "../arguments/along-cells";
import { countBelow } from "../arguments/in-order";

/**
 * The same for values that may count as equal. A text of digits has that of its number, which
 * some functions tell apart and others don't.
 */
function valueKey(value: ScalarValue): ScalarValue {
  return typeof value === "string" ? (decimalNumber(value) ?? textKey(value)) : value;
}

const indexOf = alongCells(
  () => ({
    places: new Map<ScalarValue, number[]>(),
    numbers: new Map<number, number[]>(), // by their first digits, each once
  }),
  ({ places, numbers }, { value }, place) => {
    if (value === undefined) return; // an error
    const key = valueKey(value);
    if (!places.has(key) && typeof key === "number") addTo(numbers, firstDigits(key), key);
    addTo(places, key, place);
  },
);

function addTo<Key>(lists: Map<Key, number[]>, key: Key, number: number): void {
  const list = lists.get(key);
  if (list) list.push(number);
  else lists.set(key, [number]);
}

/** The places, counted from 0, of all cells that may equal this value. */
export function placesOf(list: CellList, wanted: ScalarValue): readonly number[] {
  const { places, numbers } = indexOf(list);
  const key = valueKey(wanted);
  const keys = typeof key === "number" ? sameNumbers(numbers, key) : [key];
  const found =
    keys.length === 1
      ? (places.get(keys[0]!) ?? [])
      : keys.flatMap((each) => places.get(each)!).sort((one, other) => one - other);
  const count = countBelow(found, list.count);
  return count === found.length ? found : found.slice(0, count);
}

function sameNumbers(numbers: ReadonlyMap<number, readonly number[]>, wanted: number): number[] {
  return numberKeys(wanted)
    .flatMap((key) => numbers.get(key) ?? [])
    .filter((number) => isSameNumber(number, wanted));
}
