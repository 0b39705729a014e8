// Functions whose result or work grows quickly with their arguments, each with a bound
// that is checked before the work is done.

import type { Argument, FormulaValue, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import {
  finiteResult,
  plainNumber,
  worksheetCoerceNumber,
} from "../../formula/values/worksheet-values";
import {
  worksheetNumberArgument,
  worksheetOperandItems,
  worksheetScalarValue,
} from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";
import { cumulativePayments, type Payments } from "../money/cumulative-payments";
import { joinedText, textJoin } from "../text/joined-text";

type BoundedFunction = {
  takes: ArgumentCount;
  compute: (engine: FunctionEngine, ...args: Argument[]) => number | string;
};

const boundedFunctions = new Map<string, BoundedFunction>([
  ["GCD", { takes: [1, 255], compute: greatestDivisor }],
  ["LCM", { takes: [1, 255], compute: leastMultiple }],
  ["FACT", { takes: 1, compute: factorial }],
  ["COMBIN", { takes: 2, compute: combinations }],
  ["CUMIPMT", { takes: 6, compute: (...args) => paid("interest", ...args) }],
  ["CUMPRINC", { takes: 6, compute: (...args) => paid("principal", ...args) }],
  ["CONCAT", { takes: [1, 253], compute: (...args) => concatenated("#CALC!", ...args) }],
  ["CONCATENATE", { takes: [1, 255], compute: (...args) => concatenated("#VALUE!", ...args) }],
  ["TEXTJOIN", { takes: [3, 254], compute: textJoin }],
]);

export const boundedMathFunction = functionFamily(boundedFunctions, ({ compute }, engine, args) =>
  compute(engine, ...args),
);

// --- Whole numbers ------------------------------------------------------------

const largestWhole = 2 ** 53;
const largestFactorial = 170;
const mostFactors = 1024;

function greatestDivisor(engine: FunctionEngine, ...args: Argument[]): number {
  return combined(engine, args, 0n, (result, number) => divisorOf(engine, result, number));
}

function leastMultiple(engine: FunctionEngine, ...args: Argument[]): number {
  return combined(engine, args, 1n, (result, number) => {
    if (result === 0n || number === 0n) return 0n;
    return (result / divisorOf(engine, result, number)) * number;
  });
}

/** Exact, because two whole numbers that fit into a double have a product that may not. */
function combined(
  engine: FunctionEngine,
  args: readonly Argument[],
  initial: bigint,
  combine: (result: bigint, number: bigint) => bigint,
): number {
  let result = initial;
  let taken = 0;
  for (const argument of args)
    for (const item of worksheetOperandItems(engine, argument)) {
      engine.calculationBudget.charge();
      if (item.error) failWith(item.error);
      if (item.blank) continue;
      result = combine(result, wholeNumber(item.value));
      if (result > largestWhole) failWith("#NUM!");
      taken++;
    }
  return taken > 0 ? Number(result) : failWith("#VALUE!");
}

function wholeNumber(value: FormulaValue): bigint {
  const isNoNumber = typeof value === "boolean" || (typeof value === "string" && !value.trim());
  const number = isNoNumber ? NaN : plainNumber(value);
  if (!Number.isFinite(number)) failWith("#VALUE!");
  if (number < 0 || number > largestWhole) failWith("#NUM!");
  return BigInt(Math.trunc(number));
}

function divisorOf(engine: FunctionEngine, one: bigint, other: bigint): bigint {
  let [divisor, rest] = [one, other];
  while (rest > 0n) {
    engine.calculationBudget.charge();
    [divisor, rest] = [rest, divisor % rest];
  }
  return divisor;
}

function factorial(engine: FunctionEngine, argument: Argument): number {
  const number = worksheetNumberArgument(engine, argument);
  const last = Math.trunc(number);
  if (number < 0 || last > largestFactorial) failWith("#NUM!");
  let product = 1;
  for (let factor = 2; factor <= last; factor++) {
    engine.calculationBudget.charge();
    product *= factor;
  }
  return product;
}

function combinations(
  engine: FunctionEngine,
  allArgument: Argument,
  chosenArgument: Argument,
): number {
  const all = worksheetNumberArgument(engine, allArgument);
  const chosen = worksheetNumberArgument(engine, chosenArgument);
  if (all < 0 || chosen < 0) failWith("#NUM!");
  const rest = Math.trunc(all) - Math.trunc(chosen);
  const factors = Math.min(Math.trunc(chosen), rest);
  if (factors < 0 || factors > mostFactors) failWith("#NUM!");
  let product = 1;
  for (let factor = 1; factor <= factors; factor++) {
    engine.calculationBudget.charge();
    const next = Math.trunc(all) - factors + factor;
    // Each product is a whole number. Multiplied first, a small one stays exact.
    product = product < 2 ** 53 ? Math.round((product * next) / factor) : product * (next / factor);
    if (!Number.isFinite(product)) failWith("#NUM!");
  }
  return product;
}

// --- Loans ----------------------------------------------------------------------

const chargePerPeriod = 8;

function paid(part: keyof Payments, engine: FunctionEngine, ...args: Argument[]): number {
  const [rate, periods, amount, start, end, type] = args.map((argument) => {
    const value = worksheetScalarValue(engine, argument);
    return typeof value === "boolean" ? failWith("#VALUE!") : worksheetCoerceNumber(value);
  }) as [number, number, number, number, number, number];
  if (rate <= 0 || periods <= 0 || amount <= 0) failWith("#NUM!");
  if (start < 1 || end < start || end > periods || (type !== 0 && type !== 1)) failWith("#NUM!");

  const [first, last] = [Math.ceil(start), Math.floor(end)];
  if (last < first) return 0;
  engine.calculationBudget.charge((last - first + 1) * chargePerPeriod);
  const loan = { rate, periods, amount, inAdvance: type === 1 };
  return finiteResult(cumulativePayments(loan, first, last)[part]);
}

// --- Texts ----------------------------------------------------------------------

function concatenated(
  tooLong: "#VALUE!" | "#CALC!",
  engine: FunctionEngine,
  ...args: Argument[]
): string {
  return joinedText(engine, args, { delimiters: [""], ignoresEmpty: false, tooLong });
}
