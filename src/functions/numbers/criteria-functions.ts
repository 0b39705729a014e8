// COUNTIF, SUMIFS and their relatives, which count, add or average the cells that meet
// conditions. An error in a cell that is tested only takes part in the test; one among
// the cells that are added is the result.

import { isSameSize } from "../../formula/cell-area";
import type { Argument, CellList, FunctionEngine, ReferenceData } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult } from "../../formula/values/worksheet-values";
import { endsAlike } from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";
import { criterion } from "./criterion";
import { type Condition, fewestCells, matchingPlaces } from "./matching-cells";
import { stepsToAdd, Totals, totalsAt } from "./totals";

type AreaCondition = Condition & { area: ReferenceData };

type CriteriaFunction = {
  takes: ArgumentCount;
  compute: (engine: FunctionEngine, ...args: Argument[]) => number;
};

const criteriaFunctions = new Map<string, CriteriaFunction>([
  ["COUNTIF", { takes: 2, compute: count }],
  ["COUNTIFS", { takes: [2, 254], compute: count }],
  ["SUMIF", { takes: [2, 3], compute: (...call) => sum(totalsByOne(...call)) }],
  ["SUMIFS", { takes: [3, 255], compute: (...call) => sum(totalsByAll(...call)) }],
  ["AVERAGEIF", { takes: [2, 3], compute: (...call) => average(totalsByOne(...call)) }],
  ["AVERAGEIFS", { takes: [3, 255], compute: (...call) => average(totalsByAll(...call)) }],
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
  const conditions = readConditions(engine, pairs, areEndingAlike(pairs));
  requireSameShape(conditions[0]!.area, conditions);
  const fewest = fewestCells(engine, conditions);
  if (fewest?.others.length === 0) return fewest.count;
  const lists = conditions.map(({ list }) => list);
  const matching = () => matchingPlaces(engine, conditions, fewest).length;
  return engine.once(lists, `count ${questionOf(conditions)}`, matching);
}

/** The area of the numbers need only begin at the right cell. */
function totalsByOne(engine: FunctionEngine, ...args: Argument[]): Totals {
  const numbers = args[2];
  const isFromEnd = endsAlike(args[0]!);
  const conditions = readConditions(engine, args.slice(0, 2), isFromEnd);
  const { area, list } = conditions[0]!;
  if (numbers === undefined) return totalsFor(engine, conditions, list);
  const source = engine.referenceData(numbers);
  const end = {
    row: source.start.row + area.end.row - area.start.row,
    col: source.start.col + area.end.col - area.start.col,
  };
  const beside = source.part({ start: source.start, end });
  return totalsFor(engine, conditions, isFromEnd ? beside.fromEnd : beside.list);
}

function totalsByAll(engine: FunctionEngine, ...args: Argument[]): Totals {
  const [numbers, ...pairs] = args;
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  const source = engine.referenceData(numbers!);
  const isFromEnd = endsAlike(numbers!) && areEndingAlike(pairs);
  const list = isFromEnd ? source.fromEnd : source.list;
  const conditions = readConditions(engine, pairs, isFromEnd);
  requireSameShape(source, conditions);
  return totalsFor(engine, conditions, list);
}

/** What stands among the numbers where the conditions are met. */
function totalsFor(
  engine: FunctionEngine,
  conditions: readonly Condition[],
  numbers: CellList,
): Totals {
  const lists = [...conditions.map(({ list }) => list), numbers];
  const fewest = fewestCells(engine, conditions);
  if (conditions.length === 1 && fewest && lists.every(({ id }) => id)) {
    const totals = new Totals();
    for (const part of fewest.parts) totals.include(totalsAt(numbers, part, lists[0]!));
    if (!totals.error) return totals;
  }
  const totals = engine.once(lists, `totals ${questionOf(conditions)}`, () => {
    const places = matchingPlaces(engine, conditions, fewest);
    engine.calculationBudget.chargeSteps(places.length * stepsToAdd);
    const totals = totalsOfPlaces(numbers, places);
    if (!totals.error) return totals;
    // The first error counts, and the places may follow each other as their values do.
    places.sort((one, other) => one - other);
    return totalsOfPlaces(numbers, places);
  });
  const error = numbers.isFromEnd ? totals.lastError : totals.error;
  return error ? failWith(error) : totals;
}

function totalsOfPlaces({ items }: CellList, places: readonly number[]): Totals {
  const totals = new Totals();
  for (const place of places) totals.add(items[place]!);
  return totals;
}

function questionOf(conditions: readonly Condition[]): string {
  return conditions.map(({ key }) => key).join();
}

/** Areas stand at the places counted from 0 that are even, each before its criterion. */
function areEndingAlike(pairs: readonly Argument[]): boolean {
  return pairs.every((argument, at) => at % 2 === 1 || endsAlike(argument));
}

function readConditions(
  engine: FunctionEngine,
  pairs: readonly Argument[],
  isFromEnd: boolean,
): AreaCondition[] {
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  const conditions: AreaCondition[] = [];
  for (let at = 0; at < pairs.length; at += 2) {
    const area = engine.referenceData(pairs[at]!);
    const list = isFromEnd ? area.fromEnd : area.list;
    conditions.push({ area, list, ...criterion(engine, list, pairs[at + 1]!) });
  }
  return conditions;
}

function requireSameShape(first: ReferenceData, conditions: readonly AreaCondition[]): void {
  if (!conditions.every(({ area }) => isSameSize(first, area))) failWith("#VALUE!");
}
