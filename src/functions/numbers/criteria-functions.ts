// COUNTIF, SUMIFS and their relatives, which count, add or average the cells that meet
// conditions. An error in a cell that is tested only takes part in the test; one among
// the cells that are added is the result.

import { isSameSize } from "../../formula/cell-area";
import type { Argument, CellList, FunctionEngine, ReferenceData } from "../../formula/types";
import { sumOf } from "../../formula/values/sums";
import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult } from "../../formula/values/worksheet-values";
import { type ArgumentCount, functionFamily } from "../function-family";
import { type Criterion, criterion } from "./criterion";

type Condition = Criterion & { area: ReferenceData; list: CellList };

/** `numbers` are what is added up; without them the cells are only counted. */
type Question = { conditions: Condition[]; numbers?: CellList };

type CriteriaFunction = {
  takes: ArgumentCount;
  read: (engine: FunctionEngine, ...args: Argument[]) => Question;
  answer: "count" | "sum" | "average";
};

const criteriaFunctions = new Map<string, CriteriaFunction>([
  ["COUNTIF", { takes: 2, read: counted, answer: "count" }],
  ["COUNTIFS", { takes: [2, 254], read: counted, answer: "count" }],
  ["SUMIF", { takes: [2, 3], read: addedByOne, answer: "sum" }],
  ["SUMIFS", { takes: [3, 255], read: addedByAll, answer: "sum" }],
  ["AVERAGEIF", { takes: [2, 3], read: addedByOne, answer: "average" }],
  ["AVERAGEIFS", { takes: [3, 255], read: addedByAll, answer: "average" }],
]);

const answers = {
  count: (places: readonly number[]) => places.length,
  sum: sumOf,
  average: (numbers: readonly number[]) =>
    numbers.length > 0 ? sumOf(numbers) / numbers.length : failWith("#DIV/0!"),
};

export const worksheetCriteriaFunction = functionFamily(
  criteriaFunctions,
  ({ read, answer }, engine, args) => {
    const { conditions, numbers } = read(engine, ...args);
    const [only, ...others] = conditions;
    if (!numbers && others.length === 0 && only!.count) return only!.count();
    const lists = conditions.map(({ list }) => list);
    const name = [answer, ...conditions.map(({ key }) => key)].join();
    return engine.once(numbers ? [...lists, numbers] : lists, name, () => {
      const places = matchingPlaces(engine, conditions);
      return finiteResult(answers[answer](numbers ? numbersAt(engine, places, numbers) : places));
    });
  },
);

function counted(engine: FunctionEngine, ...pairs: Argument[]): Question {
  const conditions = readConditions(engine, pairs);
  requireSameShape(conditions[0]!.area, conditions);
  return { conditions };
}

/** The area of the numbers need only begin at the right cell. */
function addedByOne(
  engine: FunctionEngine,
  range: Argument,
  criterionArgument: Argument,
  numbers?: Argument,
): Question {
  const conditions = readConditions(engine, [range, criterionArgument]);
  const { area, list } = conditions[0]!;
  if (numbers === undefined) return { conditions, numbers: list };
  const source = engine.referenceData(numbers);
  const end = {
    row: source.start.row + area.end.row - area.start.row,
    col: source.start.col + area.end.col - area.start.col,
  };
  return { conditions, numbers: source.part({ start: source.start, end }).list };
}

function addedByAll(engine: FunctionEngine, numbers: Argument, ...pairs: Argument[]): Question {
  if (pairs.length % 2 === 1) failWith("#VALUE!");
  const source = engine.referenceData(numbers);
  const { list } = source;
  const conditions = readConditions(engine, pairs);
  requireSameShape(source, conditions);
  return { conditions, numbers: list };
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

function numbersAt(
  { calculationBudget }: FunctionEngine,
  places: readonly number[],
  { items }: CellList,
): number[] {
  const numbers: number[] = [];
  calculationBudget.charge(places.length);
  for (const place of places) {
    const { error, value } = items[place]!;
    if (error) failWith(error);
    if (typeof value === "number") numbers.push(value);
  }
  return numbers;
}
