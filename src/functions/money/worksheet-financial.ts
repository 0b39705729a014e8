// PMT, NPV, IRR and the other financial functions of worksheets. Amounts that stand in
// cells are read as SUM reads them, amounts written in the formula are converted.

import { refuse, severalValues } from "../../formula/refusal";
import type { Argument, FunctionEngine, OperandResult } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { decimalNumber, finiteResult } from "../../formula/values/worksheet-values";
import { formulaOperandResults, listedItems } from "../arguments/operands";
import { functionFamily, type FunctionTraits } from "../function-family";
import { future, interest, payment, periodCount, present, principal } from "./annuities";
import type { Charge } from "./vba-rates";
import { annuityRate, internalRate } from "./worksheet-rates";

type FinancialFunction = FunctionTraits & {
  compute: (engine: FunctionEngine, ...args: Argument[]) => number;
};

const financialFunctions = new Map<string, FinancialFunction>([
  ["PMT", { takes: [3, 5], compute: ofNumbers(payment) }],
  ["PV", { takes: [3, 5], compute: ofNumbers(present) }],
  ["FV", { takes: [3, 5], compute: ofNumbers(future) }],
  ["NPER", { takes: [3, 5], compute: ofNumbers(periodCount) }],
  ["IPMT", { takes: [4, 6], compute: ofNumbers(interest) }],
  ["PPMT", { takes: [4, 6], compute: ofNumbers(principal) }],
  ["RATE", { takes: [3, 6], compute: rate }],
  ["NPV", { takes: [2, 255], compute: netPresentValue }],
  ["IRR", { takes: [1, 2], compute: returnRate }],
  ["MIRR", { takes: 3, compute: modifiedReturnRate }],
  ["SLN", { takes: 3, compute: ofNumbers(straightLine) }],
  ["SYD", { takes: 4, compute: ofNumbers(digitSum) }],
  ["DDB", { takes: [4, 5], compute: ofNumbers(decliningBalance) }],
]);

export const worksheetFinancialFunction = functionFamily(
  financialFunctions,
  ({ compute }, engine, args) => finiteResult(compute(engine, ...args)),
);

// --- Arguments --------------------------------------------------------------------

function ofNumbers(compute: (...numbers: number[]) => number): FinancialFunction["compute"] {
  return (engine, ...args) => compute(...args.map((argument) => singleNumber(engine, argument)));
}

function singleNumber(engine: FunctionEngine, argument: Argument): number {
  const found = formulaOperandResults(engine, argument);
  return found.length === 1 ? numeric(found[0]!) : refuse(severalValues);
}

function numeric({ error, blank, value }: OperandResult): number {
  if (error) return failWith(error);
  if (blank) return 0;
  if (typeof value === "number") return Number.isFinite(value) ? value : failWith("#NUM!");
  if (typeof value === "boolean") return value ? 1 : 0;
  return (typeof value === "string" ? decimalNumber(value) : undefined) ?? failWith("#VALUE!");
}

/** The amounts of one or more arguments. Blank cells, and texts and booleans in cells, are passed over. */
function flows(engine: FunctionEngine, args: readonly Argument[]): number[] {
  const amounts: number[] = [];
  for (const argument of args)
    for (const item of listedItems(engine, argument)) {
      engine.calculationBudget.charge();
      if (item.blank || (item.reference && !item.error && typeof item.value !== "number")) continue;
      amounts.push(numeric(item));
    }
  return amounts;
}

/** IRR counts numbers only, also among what the formula itself holds. */
function numbersOnly(engine: FunctionEngine, argument: Argument): number[] {
  const amounts: number[] = [];
  for (const item of listedItems(engine, argument)) {
    engine.calculationBudget.charge();
    if (item.error) failWith(item.reference ? "#VALUE!" : item.error);
    if (!item.blank && typeof item.value === "number") amounts.push(numeric(item));
  }
  return amounts;
}

function chargeOf({ calculationBudget }: FunctionEngine): Charge {
  return () => calculationBudget.charge();
}

// --- Flows of money ---------------------------------------------------------------

function rate(engine: FunctionEngine, ...args: Argument[]): number {
  const [periods, pmt, pv, ...rest] = args.map((argument) => singleNumber(engine, argument));
  return annuityRate(chargeOf(engine), periods!, pmt!, pv!, ...rest);
}

function returnRate(engine: FunctionEngine, values: Argument, guess?: Argument): number {
  const amounts = numbersOnly(engine, values);
  const start = guess === undefined ? undefined : singleNumber(engine, guess);
  return internalRate(chargeOf(engine), amounts, start);
}

/** The first amount, too, is discounted by a period. */
function netPresentValue(
  engine: FunctionEngine,
  rateArgument: Argument,
  ...args: Argument[]
): number {
  const rate = singleNumber(engine, rateArgument);
  const amounts = flows(engine, args);
  if (rate === -1 && amounts.length > 0) failWith("#DIV/0!");
  let factor = 1;
  let total = 0;
  for (const amount of amounts) {
    engine.calculationBudget.charge();
    factor *= 1 + rate;
    total += amount / factor;
  }
  return total;
}

function modifiedReturnRate(
  engine: FunctionEngine,
  values: Argument,
  financeArgument: Argument,
  reinvestArgument: Argument,
): number {
  const amounts = flows(engine, [values]);
  const financeRate = singleNumber(engine, financeArgument);
  const reinvestRate = singleNumber(engine, reinvestArgument);
  const last = amounts.length - 1;
  if (last < 1 || reinvestRate === -1) failWith("#DIV/0!");
  let paid = 0;
  let received = 0;
  for (const [period, amount] of amounts.entries()) {
    engine.calculationBudget.charge();
    const discount = (1 + financeRate) ** period;
    if (amount < 0) paid += discount === 0 ? failWith("#DIV/0!") : amount / discount;
    else if (amount > 0) received += amount * (1 + reinvestRate) ** (last - period);
  }
  return paid === 0 ? failWith("#DIV/0!") : (-received / paid) ** (1 / last) - 1;
}

// --- Depreciation -----------------------------------------------------------------

function straightLine(cost: number, salvage: number, life: number): number {
  return life === 0 ? failWith("#DIV/0!") : (cost - salvage) / life;
}

function digitSum(cost: number, salvage: number, life: number, period: number): number {
  if (salvage < 0 || life <= 0 || period <= 0 || period > life) failWith("#NUM!");
  return ((cost - salvage) / (life * (life + 1))) * (life - period + 1) * 2;
}

function decliningBalance(
  cost: number,
  salvage: number,
  life: number,
  period: number,
  factor = 2,
): number {
  if (cost < 0 || salvage < 0 || life <= 0 || period <= 0 || period > life || factor <= 0)
    failWith("#NUM!");
  if (salvage >= cost) return 0;
  const share = Math.min(factor / life, 1);
  const prior = period <= 1 ? cost : cost * (1 - share) ** (period - 1);
  return Math.max(0, Math.min(prior * share, prior - salvage));
}
