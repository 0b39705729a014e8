// COUNTIF, SUMIFS and their relatives, which count, add or average the cells that meet
// conditions. An error in a cell that is tested only takes part in the test; one among
// the cells that are added is the result.

import { isSameSize } from "../../formula/cell-area";
import type { Argument, CellList, FunctionEngine, ReferenceData } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult } from "../../formula/values/worksheet-values";
import { allArguments, functionFamily, type FunctionTraits } from "../function-family";
import { type Criterion, criterion } from "./criterion";
import { Totals, totalsAt } from "./totals";

type Condition = Criterion & { area: ReferenceData; list: CellList };

type CriteriaFunction = FunctionTraits & {
  compute: (engine: FunctionEngine, ...args: Argument[]) => number;
};

const byOne: FunctionTraits = {
  takes: [2, 3],
  numbersIn: ([tested, , numbers = tested]) => [numbers!],
  conditionsIn: (args) => args.slice(0, 2),
};
const byAll: FunctionTraits = {
  takes: [3, 255],
  numbersIn: (args) => args.slice(0, 1),
  conditionsIn: (args) => args.slice(1),
};

const criteriaFunctions = new Map<string, CriteriaFunction>([
  ["COUNTIF", { takes: 2, conditionsIn: allArguments, compute: count }],
  ["COUNTIFS", { takes: [2, 254], conditionsIn: allArguments, compute: count }],
  ["SUMIF", { ...byOne, compute: (...call) => sum(totalsByOne(...call)) }],
  ["SUMIFS", { ...byAll, compute: (...call) => sum(totalsByAll(...call)) }],
  ["AVERAGEIF", { ...byOne, compute: (...call) => average(totalsByOne(...call)) }],
  ["AVERAGEIFS", { ...byAll, compute: (...call) => average(totalsByAll(...call)) }],
]);

export const worksheetCriteriaFunction = functionFamily(
  criteriaFunctions,
  ({ compute }, engine, args) => finiteResult(compute(engine, ...args)),
);

function sum({ sum }: Totals): number {
  return sum.total;
}

function average({ sum, numbers }: Totals): number {
  return numbers > 0 ? sum.total / numbers : failWith("#DIV/0!");
}

function count(engine: FunctionEngine, ...pairs: Argument[]): number {
  const conditions = readConditions(engine, pairs);
  const [first, ...others] = conditions;
  requireSameShape(first!.area, conditions);
  if (others.length === 0 && first!.found) return first!.found().places.length;
  const lists = conditions.map(({ list }) => list);
  const matching = () => matchingPlaces(engine, conditions).length;
  return engine.once(lists, `count ${questionOf(conditions)}`, matching);
}

/** The area of the numbers need only begin at the right cell. */
function totalsByOne(engine: FunctionEngine, ...args: Argument[]): Totals {
  const numbers = args[2];
  const conditions = readConditions(engine, args.slice(0, 2));
  const { area, list } = conditions[0]!;
  if (numbers === undefined) return totalsFor(engine, conditions, list);
  const source = engine.referenceData(numbers);
  const end = {
    row: source.start.row + area.end.row - area.start.row,
    col: source.start.col + area.end.col - area.start.col,
  };
  return totalsFor(engine, conditions, source.part({ start: source.start, end }).list);
}

function totalsByAll(engine: FunctionEngine, ...args: Argument[]): Totals {
  const [numbers, ...pairs] = args;
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  const source = engine.referenceData(numbers!);
  const { list } = source;
  const conditions = readConditions(engine, pairs);
  requireSameShape(source, conditions);
  return totalsFor(engine, conditions, list);
}

/** What stands among the numbers where the conditions are met. */
function totalsFor(
  engine: FunctionEngine,
  conditions: readonly Condition[],
  numbers: CellList,
): Totals {
  const [first, ...others] = conditions;
  const question = questionOf(conditions);
  const lists = [...conditions.map(({ list }) => list), numbers];
  const isShared = others.length === 0 && lists.every(({ id }) => id);
  const found = isShared ? first!.found?.() : undefined;
  const known = found && totalsAt(numbers, found, first!.list);
  if (known && !known.error) return known;
  const totals = engine.once(lists, `totals ${question}`, () => {
    const places = matchingPlaces(engine, conditions);
    engine.calculationBudget.charge(places.length);
    const totals = new Totals();
    for (const place of places) totals.add(numbers.items[place]!);
    return totals;
  });
  return totals.error ? failWith(totals.error) : totals;
}

function questionOf(conditions: readonly Condition[]): string {
  return conditions.map(({ key }) => key).join();
}

function readConditions(engine: FunctionEngine, pairs: readonly Argument[]): Condition[] {
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  const conditions: Condition[] = [];
  for (let at = 0; at < pairs.length; at += 2) {
    const area = engine.referenceData(pairs[at]!);
    const { list } = area;
    conditions.push({ area, list, ...criterion(engine, list, pairs[at + 1]!) });
  }
  return conditions;
}

function requireSameShape(first: ReferenceData, conditions: readonly Condition[]): void {
  if (!conditions.every(({ area }) => isSameSize(first, area))) failWith("#VALUE!");
}

/** The places whose cells meet all conditions, counted row by row. */
function matchingPlaces(
  { calculationBudget }: FunctionEngine,
  conditions: readonly Condition[],
): readonly number[] {
  const { index, places } = fewestPlaces(conditions);
  const others = conditions.filter((_, other) => other !== index);
  if (places && others.length === 0) return places;
  const meetsOthers = (place: number) =>
    others.every(({ list, matches }) => matches(list.items[place]!));
  if (places) return places.filter(meetsOthers);

  const found: number[] = [];
  for (let place = 0; place < conditions[0]!.list.count; place++) {
    calculationBudget.charge();
    if (meetsOthers(place)) found.push(place);
  }
  return found;
}

/** The condition that leaves the fewest cells, of those that ask for a value itself. */
function fewestPlaces(conditions: readonly Condition[]) {
  let fewest: { index?: number; places?: readonly number[] } = {};
  for (const [index, { places }] of conditions.entries())
    if (places && (!fewest.places || places.length < fewest.places.length))
      fewest = { index, places };
  return fewest;
}
