// XLOOKUP and XMATCH, which find a value in one list. XLOOKUP gives what stands at the
// same place of another.

import { refuse, severalValues } from "../../formula/refusal";
import { isGiven } from "../../formula/types";
import type {
  Argument,
  FormulaValue,
  FunctionEngine,
  OperandResult,
  ScalarValue,
} from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber, singleValue } from "../../formula/values/worksheet-values";
import { handedValue, worksheetScalarOperand } from "../arguments/operands";
import { worksheetWildcard } from "../text/wildcards";
import { listItems } from "./line-lookup";
import { comparator, valueOrder } from "./value-order";

export function xLookup(
  engine: FunctionEngine,
  keyArgument: Argument,
  listArgument: Argument,
  resultArgument: Argument,
  insteadArgument?: Argument,
  ...modes: Argument[]
): FormulaValue {
  const key = singleValue(engine.evalArg(keyArgument));
  const list = listItems(engine, listArgument);
  const results = listItems(engine, resultArgument);
  if (results.length !== list.length)
    return results.length % list.length === 0 ? refuse(severalValues) : failWith("#VALUE!");
  const place = foundPlace(engine, key, list, modes);
  if (place !== undefined) return handedValue(results[place]!);
  if (insteadArgument === undefined) return failWith("#N/A");
  if (!isGiven(insteadArgument)) return "";
  return handedValue(worksheetScalarOperand(engine, insteadArgument));
}

/** The place is counted from 1. */
export function xMatch(
  engine: FunctionEngine,
  keyArgument: Argument,
  listArgument: Argument,
  ...modes: Argument[]
): number {
  const key = singleValue(engine.evalArg(keyArgument));
  const list = listItems(engine, listArgument);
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
  list: readonly OperandResult[],
  modes: readonly Argument[],
): number | undefined {
  const match = modeNumber(engine, modes[0], exactly);
  const search = modeNumber(engine, modes[1], 1);
  if (![exactly, orSmaller, orLarger, byPattern].includes(match)) failWith("#VALUE!");
  // 2 and -2 promise a sorted list; every entry is looked at all the same.
  if (![1, -1, 2, -2].includes(search)) failWith("#VALUE!");
  if (match === byPattern && Math.abs(search) === 2) failWith("#VALUE!");

  const { calculationBudget } = engine;
  const matches = match === byPattern ? worksheetWildcard(key, calculationBudget) : undefined;
  let nearest: number | undefined;
  for (let step = 0; step < list.length; step++) {
    const place = search > 0 ? step : list.length - 1 - step;
    const { value } = list[place]!;
    calculationBudget.charge();
    if (value === undefined) continue; // an error
    const order = matches ? undefined : valueOrder(value, key);
    if (order === 0 || matches?.(value)) return place;
    if (order !== match) continue;
    if (nearest === undefined || comparator(value, list[nearest]!.value!) === -match)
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
