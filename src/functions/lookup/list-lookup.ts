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
import { handedValue, plainCells, worksheetScalarOperand } from "../arguments/operands";
import { worksheetWildcard } from "../text/wildcards";
import { lookupList } from "./line-lookup";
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
  const list = lookupList(engine, listArgument);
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
  const list = lookupList(engine, listArgument);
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

  const { items, count } = list;
  const { calculationBudget: budget } = engine;
  if (match !== byPattern) {
    const isEqual = (place: number) => {
      budget.charge();
      return valueOrder(items[place]!.value!, key) === 0;
    };
    const places = placesOf(list, key);
    const equal = search > 0 ? places.find(isEqual) : places.findLast(isEqual);
    if (equal !== undefined || match === exactly) return equal;
  }

  const matches = match === byPattern ? worksheetWildcard(key, budget) : undefined;
  let nearest: number | undefined;
  for (let step = 0; step < count; step++) {
    const place = search > 0 ? step : count - 1 - step;
    const { value, blank } = items[place]!;
    budget.charge();
    if (value === undefined || blank) continue; // an error, or nothing
    if (matches?.(value)) return place;
    if (matches || valueOrder(value, key) !== match) continue;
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
