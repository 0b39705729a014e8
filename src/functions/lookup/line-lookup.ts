// Finds a key in a row or column, as VLOOKUP, HLOOKUP and MATCH do. A key only meets
// values of its own kind: the number 5 never finds the text "5".

import type {
  Argument,
  CellList,
  FunctionEngine,
  OperandResult,
  ScalarValue,
} from "../../formula/types";
import { orderOfKind } from "../../formula/values/value-order";
import { failWith } from "../../formula/values/worksheet-errors";
import { alongCells } from "../arguments/along-cells";
import { countBelow } from "../arguments/in-order";
import {
  endsAlike,
  type ReadList,
  unorderedCells,
  worksheetOperandList,
} from "../arguments/operands";
import { isPattern, patternTokens, placesMatching } from "../text/wildcards";
import { placesOf } from "./value-places";

/** In an unordered line only equal entries are found. */
export type LineOrder = "none" | "ascending" | "descending";

/** The items of a list. One that can't be read is no list with an error in it. */
export function lookupList(
  engine: FunctionEngine,
  argument: Argument,
  read: ReadList = worksheetOperandList,
): CellList {
  const list = read(engine, argument);
  if (list.id === undefined)
    for (const { error, reference } of list.items) if (error && !reference) failWith(error);
  return list;
}

/** The same for whoever finds equal entries, which may be sought from either end. */
export function unsortedList(engine: FunctionEngine, argument: Argument): CellList {
  return lookupList(engine, argument, endsAlike(argument) ? unorderedCells : undefined);
}

/** A place in such a list, counted from its first cell. */
export function placeInOrder(
  { count, isFromEnd }: CellList,
  place: number | undefined,
): number | undefined {
  return isFromEnd && place !== undefined ? count - 1 - place : place;
}

/**
 * The place of the entry, counted from 0. Errors and blank cells are passed over. An equal entry
 * is found wherever it stands: people sort in more than one order.
 */
export function lookupPlace(
  key: ScalarValue,
  line: CellList,
  order: LineOrder,
  engine: FunctionEngine,
): number | undefined {
  if (order === "none" && isPattern(key)) return matchingPlace(String(key), line, engine);
  const places = placesOf(line, key);
  const isEqual = (place: number) => {
    engine.calculationBudget.charge();
    const { value, blank } = line.items[place]!;
    return !blank && typeof value === typeof key && orderOfKind(value!, key) === 0;
  };
  if (order === "none")
    return placeInOrder(line, line.isFromEnd ? places.findLast(isEqual) : places.find(isEqual));
  return places.findLast(isEqual) ?? nearestPlace(key, line, order, engine);
}

/** Texts match whole. */
function matchingPlace(key: string, line: CellList, engine: FunctionEngine): number | undefined {
  const isText = ({ value }: OperandResult) => typeof value === "string";
  const most = line.isFromEnd ? Infinity : 1;
  const places = placesMatching(engine, line, patternTokens(key, isEscaped), isText, most);
  return placeInOrder(line, places.at(-1));
}

function isEscaped(character: string): boolean {
  return character === "~" || character === "*" || character === "?";
}

/** The entries of one kind, in their order. */
type Entries = { places: number[]; values: ScalarValue[] };

const entriesByKind = alongCells(
  () => new Map<string, Entries>(),
  (kinds, { value, blank }, place) => {
    if (value === undefined || blank) return;
    let entries = kinds.get(typeof value);
    if (!entries) kinds.set(typeof value, (entries = { places: [], values: [] }));
    entries.places.push(place);
    entries.values.push(value);
  },
);

/** The nearest before the key. The line is searched by halves, as if it were in order. */
function nearestPlace(
  key: ScalarValue,
  line: CellList,
  order: "ascending" | "descending",
  { calculationBudget }: FunctionEngine,
): number | undefined {
  const { places, values } = entriesByKind(line).get(typeof key) ?? { places: [], values: [] };
  const sign = order === "ascending" ? 1 : -1;
  let nearest: number | undefined;
  let [low, high] = [0, countBelow(places, line.count)];
  while (low < high) {
    calculationBudget.charge();
    const middle = (low + high) >> 1;
    if (orderOfKind(values[middle]!, key) * sign < 0) {
      nearest = places[middle];
      low = middle + 1;
    } else high = middle;
  }
  return nearest;
}
