// MEDIAN, VAR, LARGE and the other functions of statistics. In areas only numbers
// count; values written in the formula are converted.

import type { Argument, CellList, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult, worksheetCoerceNumber } from "../../formula/values/worksheet-values";
import { ascending, countBelow, countUpTo } from "../arguments/in-order";
import {
  type ReadList,
  type Summary,
  worksheetNumberArgument,
  worksheetOperandList,
} from "../arguments/operands";
import { type ArgumentCount, functionFamily, type FunctionTraits } from "../function-family";
import { correlation, intercept, slope, sumOfProducts } from "./paired-cells";
import { stepsToAdd } from "./totals";

type StatisticsFunction = FunctionTraits & {
  compute: (engine: FunctionEngine, ...args: Argument[]) => number;
};

const many: ArgumentCount = [1, 255];

const statisticsFunctions = new Map<string, StatisticsFunction>([
  ["MEDIAN", { takes: many, compute: ofNumbers("median", median) }],
  ["STDEV", { takes: many, compute: ofNumbers("sample deviation", sampleDeviation) }],
  ["STDEV.S", { takes: many, compute: ofNumbers("sample deviation", sampleDeviation) }],
  ["STDEV.P", { takes: many, compute: ofNumbers("whole deviation", wholeDeviation) }],
  ["VAR", { takes: many, compute: ofNumbers("sample variance", sampleVariance) }],
  ["VAR.S", { takes: many, compute: ofNumbers("sample variance", sampleVariance) }],
  ["VAR.P", { takes: many, compute: ofNumbers("whole variance", wholeVariance) }],
  ["LARGE", { takes: 2, compute: large }],
  ["SMALL", { takes: 2, compute: small }],
  ["RANK.EQ", { takes: [2, 3], compute: rank }],
  ["CORREL", { takes: 2, compute: correlation }],
  ["SLOPE", { takes: 2, compute: slope }],
  ["INTERCEPT", { takes: 2, compute: intercept }],
  ["SUMPRODUCT", { takes: many, compute: sumOfProducts }],
  ["MODE", { takes: many, compute: ofNumbers("mode", mostFrequent), isForMacrosAlone: true }],
  ["PERCENTILE", { takes: 2, compute: percentile, isForMacrosAlone: true }],
]);

export const worksheetStatisticsFunction = functionFamily(
  statisticsFunctions,
  ({ compute }, engine, args) => finiteResult(compute(engine, ...args)),
);

export function ofNumbers(
  name: string,
  compute: (numbers: readonly number[], engine: FunctionEngine) => number,
  read: ReadList = worksheetOperandList,
): Summary {
  return (engine, ...args) => {
    const lists: CellList[] = [];
    const numbers: number[][] = [];
    for (const argument of args) {
      const list = read(engine, argument);
      lists.push(list);
      numbers.push(engine.once([list], "numbers", () => numbersIn(engine, list)));
    }
    return engine.once(lists, name, () => compute(numbers.flat(), engine));
  };
}

function numbersIn(engine: FunctionEngine, { items, count }: CellList): number[] {
  const numbers: number[] = [];
  engine.calculationBudget.chargeSteps(count * stepsToAdd);
  for (let place = 0; place < count; place++) {
    const { error, blank, reference, value } = items[place]!;
    if (error) failWith(error);
    if (!reference) numbers.push(worksheetCoerceNumber(value));
    else if (!blank && typeof value === "number") numbers.push(value);
  }
  return numbers;
}

function sortedNumbers(engine: FunctionEngine, argument: Argument): Float64Array {
  const list = worksheetOperandList(engine, argument);
  return engine.once([list], "sorted", () => ascending(numbersIn(engine, list), engine));
}

function median(numbers: readonly number[], engine: FunctionEngine): number {
  if (numbers.length === 0) failWith("#NUM!");
  const sorted = ascending(numbers, engine);
  const middle = sorted.length >> 1;
  // Halved before they are added, so that the largest numbers don't overflow.
  return sorted.length % 2 === 1 ? sorted[middle]! : sorted[middle - 1]! / 2 + sorted[middle]! / 2;
}

export function sampleVariance(numbers: readonly number[]): number {
  return numbers.length < 2
    ? failWith("#DIV/0!")
    : squaredDeviations(numbers) / (numbers.length - 1);
}

export function wholeVariance(numbers: readonly number[]): number {
  return numbers.length === 0 ? failWith("#DIV/0!") : squaredDeviations(numbers) / numbers.length;
}

export function sampleDeviation(numbers: readonly number[]): number {
  return Math.sqrt(sampleVariance(numbers));
}

export function wholeDeviation(numbers: readonly number[]): number {
  return Math.sqrt(wholeVariance(numbers));
}

/** In one pass that loses no digits to a large mean. */
function squaredDeviations(numbers: readonly number[]): number {
  let mean = 0;
  let sum = 0;
  for (const [index, number] of numbers.entries()) {
    const deviation = number - mean;
    mean += deviation / (index + 1);
    sum += deviation * (number - mean);
  }
  return sum;
}

function large(engine: FunctionEngine, argument: Argument, place: Argument): number {
  const { sorted, k } = orderedNumbers(engine, argument, place);
  return sorted[sorted.length - Math.ceil(k)]!;
}

function small(engine: FunctionEngine, argument: Argument, place: Argument): number {
  const { sorted, k } = orderedNumbers(engine, argument, place);
  return sorted[Math.floor(k) - 1]!;
}

function orderedNumbers(engine: FunctionEngine, argument: Argument, place: Argument) {
  const k = worksheetNumberArgument(engine, place);
  const sorted = sortedNumbers(engine, argument);
  return k < 1 || k > sorted.length ? failWith("#NUM!") : { sorted, k };
}

/** Equal numbers share the best rank. */
function rank(
  engine: FunctionEngine,
  numberArgument: Argument,
  listArgument: Argument,
  orderArgument?: Argument,
): number {
  const number = worksheetNumberArgument(engine, numberArgument);
  const sorted = sortedNumbers(engine, listArgument);
  const isAscending =
    orderArgument !== undefined && worksheetNumberArgument(engine, orderArgument) !== 0;
  const below = countBelow(sorted, number);
  if (sorted[below] !== number) failWith("#N/A");
  return isAscending ? below + 1 : sorted.length - countUpTo(sorted, number) + 1;
}

/** Of numbers that occur equally often, the smallest whole one, or else the first. */
function mostFrequent(numbers: readonly number[]): number {
  const counts: Record<string, number> = {}; // keeps them in this order
  for (const number of numbers) counts[number] = (counts[number] ?? 0) + 1;
  let [mode, most] = ["", 0];
  for (const [number, count] of Object.entries(counts))
    if (count > most) [mode, most] = [number, count];
  return most > 0 ? Number(mode) : failWith("#NUM!");
}

function percentile(engine: FunctionEngine, argument: Argument, fraction: Argument): number {
  const sorted = sortedNumbers(engine, argument);
  const share = worksheetNumberArgument(engine, fraction);
  if (share < 0 || share > 1 || sorted.length === 0) failWith("#NUM!");
  const place = share * (sorted.length - 1);
  const below = sorted[Math.floor(place)]!;
  return below + (sorted[Math.ceil(place)]! - below) * (place % 1);
}
