// COUNTIF, SUMIFS and their relatives, which count, add or average the cells that meet
// conditions. An error in a cell that is tested only takes part in the test; one among
// the cells that are added is the result.

import { isSameSize } from "../../formula/cell-area";
import type { Argument, FunctionEngine, ReferenceData } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { sumOf } from "../../formula/values/sums";
import { finiteResult } from "../../formula/values/worksheet-values";
import { type ArgumentCount, functionFamily } from "../function-family";
import { placesOf } from "../lookup/value-places";
import { type Criterion, criterion } from "./criterion";

type CriteriaFunction = {
  takes: ArgumentCount;
  choose: (engine: FunctionEngine, ...args: Argument[]) => number[];
  result: (chosen: readonly number[]) => number;
};

const criteriaFunctions = new Map<string, CriteriaFunction>([
  ["COUNTIF", { takes: 2, choose: matchingPlaces, result: count }],
  ["COUNTIFS", { takes: [2, 254], choose: matchingPlaces, result: count }],
  ["SUMIF", { takes: [2, 3], choose: numbersByOne, result: sumOf }],
  ["SUMIFS", { takes: [3, 255], choose: numbersByAll, result: sumOf }],
  ["AVERAGEIF", { takes: [2, 3], choose: numbersByOne, result: average }],
  ["AVERAGEIFS", { takes: [3, 255], choose: numbersByAll, result: average }],
]);

export const worksheetCriteriaFunction = functionFamily(
  criteriaFunctions,
  ({ choose, result }, engine, args) => finiteResult(result(choose(engine, ...args))),
);

function count(chosen: readonly number[]): number {
  return chosen.length;
}

function average(chosen: readonly number[]): number {
  return chosen.length > 0 ? sumOf(chosen) / chosen.length : failWith("#DIV/0!");
}

type Condition = Criterion & { area: ReferenceData };

function matchingPlaces(engine: FunctionEngine, ...pairs: Argument[]): number[] {
  const conditions = readConditions(engine, pairs);
  requireSameShape(conditions[0]!.area, conditions);
  return [...matching(engine, conditions)];
}

/** The numbers at the places that meet the condition. Their area need only begin at the right cell. */
function numbersByOne(
  engine: FunctionEngine,
  range: Argument,
  criterionArgument: Argument,
  numbers?: Argument,
): number[] {
  const conditions = readConditions(engine, [range, criterionArgument]);
  const { area } = conditions[0]!;
  const source = numbers === undefined ? area : engine.referenceData(numbers, shape(area));
  return numbersAt(matching(engine, conditions), source);
}

function numbersByAll(engine: FunctionEngine, numbers: Argument, ...pairs: Argument[]): number[] {
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  const source = engine.referenceData(numbers);
  const conditions = readConditions(engine, pairs);
  requireSameShape(source, conditions);
  return numbersAt(matching(engine, conditions), source);
}

function readConditions(engine: FunctionEngine, pairs: readonly Argument[]): Condition[] {
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  const conditions: Condition[] = [];
  for (let at = 0; at < pairs.length; at += 2) {
    const area = engine.referenceData(pairs[at]!);
    conditions.push({ area, ...criterion(engine, pairs[at + 1]!) });
  }
  return conditions;
}

function shape({ start, end }: ReferenceData) {
  return { height: end.row - start.row + 1, width: end.col - start.col + 1 };
}

function requireSameShape(first: ReferenceData, conditions: readonly Condition[]): void {
  if (!conditions.every(({ area }) => isSameSize(first, area))) failWith("#VALUE!");
}

/** The places whose cells meet all conditions, counted row by row and only as far as asked. */
function* matching(
  { calculationBudget }: FunctionEngine,
  conditions: readonly Condition[],
): Generator<number> {
  const [{ area, equals }, ...others] = conditions as [Condition, ...Condition[]];
  const { results } = area;
  const known = equals === undefined ? undefined : placesOf(results, equals);
  if (known) {
    calculationBudget.charge(2 * results.length); // as if they had been tested
    for (const place of known)
      if (others.every(({ area, matches }) => matches(area.results[place]!))) yield place;
    return;
  }
  for (let place = 0; place < results.length; place++) {
    calculationBudget.charge();
    if (conditions.every(({ area, matches }) => matches(area.results[place]!))) yield place;
  }
}

function numbersAt(places: Iterable<number>, { results }: ReferenceData): number[] {
  const numbers: number[] = [];
  for (const place of places) {
    const { error, value } = results[place]!;
    if (error) failWith(error);
    if (typeof value === "number") numbers.push(value);
  }
  return numbers;
}
