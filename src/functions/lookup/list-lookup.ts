// XLOOKUP and XMATCH, which find a value in one list. XLOOKUP gives what stands at the
// same place of another.

import { rangeSize } from "../../formula/cell-area";
import { refuse, severalValues } from "../../formula/refusal";
import { isGiven } from "../../formula/types";
import type {
  Argument,
  CellList,
  FormulaValue,
  FunctionEngine,
  OperandResult,
  ScalarValue,
} from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber, singleValue } from "../../formula/values/worksheet-values";
import { alongCells } from "../arguments/along-cells";
import { handedValue, plainCells, worksheetScalarOperand } from "../arguments/operands";
import { nearestValue, numbers, texts } from "../arguments/sorted-cells";
import { patternTokens, placesMatching } from "../text/wildcards";
import { lookupList, placeInOrder, unsortedList } from "./line-lookup";
import { comparator, valueOrder } from "./value-order";
import { placesOf } from "./value-places";

export function xLookup(
  engine: FunctionEngine,
  keyArgument: Argument,
  listArgument: Argument,
  resultArgument: Argument,
  insteadArgument?: Argument,
  ...modes: Argument[]
): FormulaValue {
  const key = singleValue(engine.evalArg(keyArgument));
  const list = unsortedList(engine, listArgument);
  const results = resultCells(engine, resultArgument);
  if (results.count !== list.count)
    return results.count % list.count === 0 ? refuse(severalValues) : failWith("#VALUE!");
  const place = foundPlace(engine, key, list, modes);
  if (place !== undefined) return handedValue(results.at(place));
  if (insteadArgument === undefined) return failWith("#N/A");
  if (!isGiven(insteadArgument)) return "";
  return handedValue(worksheetScalarOperand(engine, insteadArgument));
}

/** Of the cells of a reference, only the one that is found is calculated. */
function resultCells(
  engine: FunctionEngine,
  argument: Argument,
): { count: number; at: (place: number) => OperandResult } {
  const area = plainCells(engine, argument);
  if (!area) {
    const { items, count } = lookupList(engine, argument);
    return { count, at: (place) => items[place]! };
  }
  const { start } = area;
  const { rows, columns } = rangeSize(area);
  const at = (place: number) => {
    const [down, right] = [Math.floor(place / columns), place % columns];
    return area.cell({ row: start.row + down, col: start.col + right });
  };
  return { count: rows * columns, at };
}

/** The place is counted from 1. */
export function xMatch(
  engine: FunctionEngine,
  keyArgument: Argument,
  listArgument: Argument,
  ...modes: Argument[]
): number {
  const key = singleValue(engine.evalArg(keyArgument));
  const list = unsortedList(engine, listArgument);
  const place = foundPlace(engine, key, list, modes);
  return place === undefined ? failWith("#N/A") : place + 1;
}

const exactly = 0;
const orSmaller = -1;
const orLarger = 1;
const byPattern = 2;

/** The place is counted from 0. Of equal entries the first on the way is found. */
function foundPlace(
  engine: FunctionEngine,
  key: ScalarValue,
  list: CellList,
  modes: readonly Argument[],
): number | undefined {
  const match = modeNumber(engine, modes[0], exactly);
  const search = modeNumber(engine, modes[1], 1);
  if (![exactly, orSmaller, orLarger, byPattern].includes(match)) failWith("#VALUE!");
  // 2 and -2 promise a sorted list; every entry is looked at all the same.
  if (![1, -1, 2, -2].includes(search)) failWith("#VALUE!");
  if (match === byPattern && Math.abs(search) === 2) failWith("#VALUE!");

  const isFirst = search > 0 !== (list.isFromEnd ?? false);
  return placeInOrder(list, placeOnWay(engine, key, list, { match, isFirst }));
}

type Way = { match: number; isFirst: boolean };

/** Of equal entries the first one in the list is found, or the last one. */
function placeOnWay(
  engine: FunctionEngine,
  key: ScalarValue,
  list: CellList,
  { match, isFirst }: Way,
): number | undefined {
  if (match === byPattern) {
    const most = isFirst ? 1 : Infinity;
    return placesMatching(engine, list, patternTokens(key), () => true, most).at(-1);
  }
  const equal = equalPlace(engine, key, list, { isFirst });
  if (equal !== undefined || match === exactly) return equal;
  if (typeof key === "boolean" || readsAsOthers(key, list))
    return nearestOfAll(engine, key, list, { match, isFirst });
  const scale = typeof key === "string" ? texts : numbers;
  const nearest = nearestValue(engine, list, scale, key, match === orSmaller ? "below" : "above");
  return nearest === undefined
    ? undefined
    : equalPlace(engine, nearest, list, { isFirst, isFilled: true });
}

function equalPlace(
  { calculationBudget }: FunctionEngine,
  key: ScalarValue,
  list: CellList,
  { isFirst, isFilled = false }: { isFirst: boolean; isFilled?: boolean },
): number | undefined {
  const isEqual = (place: number) => {
    calculationBudget.charge();
    const { value, blank } = list.items[place]!;
    return valueOrder(value!, key) === 0 && !(isFilled && blank);
  };
  const places = placesOf(list, key);
  return isFirst ? places.find(isEqual) : places.findLast(isEqual);
}

/** The first place of each kind of value that reads as a number. */
const firstNumbers = alongCells(
  () => new Map<string, number>(),
  (first, { value, blank }, place) => {
    if (value === undefined || blank || first.has(typeof value)) return;
    if (!Number.isNaN(plainNumber(value))) first.set(typeof value, place);
  },
);

/** Whether there are values of other kinds that the key has an order with. */
function readsAsOthers(key: number | string, list: CellList): boolean {
  if (Number.isNaN(plainNumber(key))) return false;
  return [...firstNumbers(list)].some(([kind, first]) => kind !== typeof key && first < list.count);
}

const stepsToCompare = 4;

/** The nearest among values of several kinds. Each is looked at. */
function nearestOfAll(
  { calculationBudget }: FunctionEngine,
  key: ScalarValue,
  { items, count }: CellList,
  { match, isFirst }: Way,
): number | undefined {
  calculationBudget.chargeSteps(count * stepsToCompare);
  let nearest: number | undefined;
  for (let step = 0; step < count; step++) {
    const place = isFirst ? step : count - 1 - step;
    const { value, blank } = items[place]!;
    if (value === undefined || blank || valueOrder(value, key) !== match) continue;
    if (nearest === undefined || comparator(value, items[nearest]!.value!) === -match)
      nearest = place;
  }
  return nearest;
}

function modeNumber(
  engine: FunctionEngine,
  argument: Argument | undefined,
  absent: number,
): number {
  return isGiven(argument) ? plainNumber(engine.evalArg(argument)) : absent;
}
