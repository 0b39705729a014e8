// MEDIAN, VAR, LARGE and the other functions of statistics. In areas only numbers
// count; values written in the formula are converted.

import type { Argument, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult, worksheetCoerceNumber } from "../../formula/values/worksheet-values";
import { worksheetNumberArgument, worksheetOperandRows } from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";
import { correlation, intercept, slope, sumOfProducts } from "./paired-cells";

type StatisticsFunction = {
  takes: ArgumentCount;
  compute: (engine: FunctionEngine, ...args: Argument[]) => number;
};

const many: ArgumentCount = [1, 255];

const statisticsFunctions = new Map<string, StatisticsFunction>([
  ["MEDIAN", { takes: many, compute: median }],
  ["STDEV", { takes: many, compute: (...call) => Math.sqrt(sampleVariance(...call)) }],
  ["STDEV.S", { takes: many, compute: (...call) => Math.sqrt(sampleVariance(...call)) }],
  ["STDEV.P", { takes: many, compute: (...call) => Math.sqrt(wholeVariance(...call)) }],
  ["VAR", { takes: many, compute: sampleVariance }],
  ["VAR.S", { takes: many, compute: sampleVariance }],
  ["VAR.P", { takes: many, compute: wholeVariance }],
  ["LARGE", { takes: 2, compute: large }],
  ["SMALL", { takes: 2, compute: small }],
  ["RANK.EQ", { takes: [2, 3], compute: rank }],
  ["CORREL", { takes: 2, compute: correlation }],
  ["SLOPE", { takes: 2, compute: slope }],
  ["INTERCEPT", { takes: 2, compute: intercept }],
  ["SUMPRODUCT", { takes: many, compute: sumOfProducts }],
  // For macros alone: formulas of workbooks may not call them.
  ["MODE", { takes: many, compute: mostFrequent }],
  ["PERCENTILE", { takes: 2, compute: percentile }],
]);

export const worksheetStatisticsFunction = functionFamily(
  statisticsFunctions,
  ({ compute }, engine, args) => finiteResult(compute(engine, ...args)),
);

function numbersOf(engine: FunctionEngine, args: readonly Argument[]): number[] {
  const numbers: number[] = [];
  for (const argument of args) {
    for (const { error, blank, reference, value } of worksheetOperandRows(engine, argument)) {
      engine.calculationBudget.charge();
      if (error) failWith(error);
      if (!reference) numbers.push(worksheetCoerceNumber(value));
      else if (!blank && typeof value === "number") numbers.push(value);
    }
  }
  return numbers;
}

/** Charges what sorting costs, which grows with the binary digits of the count. */
function chargeOrder({ calculationBudget }: FunctionEngine, { length }: readonly number[]): void {
  calculationBudget.charge(length * (32 - Math.clz32(length)));
}

function ascending(numbers: readonly number[]): Float64Array {
  return Float64Array.from(numbers).sort();
}

function median(engine: FunctionEngine, ...args: Argument[]): number {
  const numbers = numbersOf(engine, args);
  if (numbers.length === 0) failWith("#NUM!");
  chargeOrder(engine, numbers);
  const sorted = ascending(numbers);
  const middle = sorted.length >> 1;
  // Halved before they are added, so that the largest numbers don't overflow.
  return sorted.length % 2 === 1 ? sorted[middle]! : sorted[middle - 1]! / 2 + sorted[middle]! / 2;
}

function sampleVariance(engine: FunctionEngine, ...args: Argument[]): number {
  const numbers = numbersOf(engine, args);
  return numbers.length < 2
    ? failWith("#DIV/0!")
    : squaredDeviations(numbers) / (numbers.length - 1);
}

function wholeVariance(engine: FunctionEngine, ...args: Argument[]): number {
  const numbers = numbersOf(engine, args);
  return numbers.length === 0 ? failWith("#DIV/0!") : squaredDeviations(numbers) / numbers.length;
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
  const numbers = numbersOf(engine, [argument]);
  chargeOrder(engine, numbers);
  if (k < 1 || k > numbers.length) failWith("#NUM!");
  return { sorted: ascending(numbers), k };
}

/** Equal numbers share the best rank. */
function rank(
  engine: FunctionEngine,
  numberArgument: Argument,
  listArgument: Argument,
  orderArgument?: Argument,
): number {
  const number = worksheetNumberArgument(engine, numberArgument);
  const numbers = numbersOf(engine, [listArgument]);
  chargeOrder(engine, numbers);
  const isAscending =
    orderArgument !== undefined && worksheetNumberArgument(engine, orderArgument) !== 0;
  if (!numbers.includes(number)) failWith("#N/A");
  const isBetter = (other: number) => (isAscending ? other < number : other > number);
  return 1 + numbers.filter(isBetter).length;
}

/** Of numbers that occur equally often, the first one. */
function mostFrequent(engine: FunctionEngine, ...args: Argument[]): number {
  const counts = new Map<number, number>();
  for (const number of numbersOf(engine, args)) counts.set(number, (counts.get(number) ?? 0) + 1);
  let [mode, most] = [NaN, 1];
  for (const [number, count] of counts) if (count > most) [mode, most] = [number, count];
  return most > 1 ? mode : failWith("#N/A");
}

function percentile(engine: FunctionEngine, argument: Argument, fraction: Argument): number {
  const numbers = numbersOf(engine, [argument]);
  const share = worksheetNumberArgument(engine, fraction);
  if (share < 0 || share > 1 || numbers.length === 0) failWith("#NUM!");
  chargeOrder(engine, numbers);
  const sorted = ascending(numbers);
  const place = share * (numbers.length - 1);
  const below = sorted[Math.floor(place)]!;
  return below + (sorted[Math.ceil(place)]! - below) * (place % 1);
}
