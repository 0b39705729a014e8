// The financial functions of macros. Rates are for one period, money paid out is
// negative and money received positive, and payments are due at the end of a period
// unless `due` is anything but 0. Worksheets have functions of the same names that
// calculate and fail in their own ways.

import { VbaError } from "../vba-errors";
import { timing } from "./annuities";
import { type Charge, irr, rateOf } from "./vba-rates";

/** A number, or the money of each period. Optional arguments may be absent. */
export type FinancialArgument = number | readonly number[] | undefined;

type FinancialSpec = {
  takes: readonly string[]; // the names of the arguments
  required: number; // how many of them must be given
};

export const specs: ReadonlyMap<string, FinancialSpec> = new Map([
  ["pmt", spec("rate nper pv", "fv due")],
  ["fv", spec("rate nper pmt", "pv due")],
  ["ipmt", spec("rate per nper pv", "fv due")],
  ["ppmt", spec("rate per nper pv", "fv due")],
  ["pv", spec("rate nper pmt", "fv due")],
  ["nper", spec("rate pmt pv", "fv due")],
  ["sln", spec("cost salvage life")],
  ["syd", spec("cost salvage life period")],
  ["ddb", spec("cost salvage life period", "factor")],
  ["npv", spec("rate valuearray")],
  ["irr", spec("valuearray", "guess")],
  ["mirr", spec("valuearray financerate reinvestrate")],
  ["rate", spec("nper pmt pv", "fv due guess")],
]);

function spec(required: string, optional = ""): FinancialSpec {
  const names = required.split(" ");
  return { takes: names.concat(optional.split(" ").filter(Boolean)), required: names.length };
}

export const financialNames: readonly string[] = [...specs.keys()];

const methods = new Map<string, (...numbers: number[]) => number>([
  ["pmt", payment],
  ["fv", future],
  ["ipmt", interest],
  ["ppmt", principal],
  ["pv", present],
  ["nper", periodCount],
  ["sln", straightLine],
  ["syd", digitSum],
  ["ddb", decliningBalance],
]);

/** These work through flows of money or come nearer step by step, and charge for it. */
const searches = new Map<string, (charge: Charge, ...args: never[]) => number>([
  ["npv", netPresent],
  ["irr", irr],
  ["mirr", modifiedReturn],
  ["rate", rateOf],
]);

/** A finite number; every failure is a `VbaError`. The arguments stand as `specs` names them. */
export function financialNumber(
  name: string,
  args: readonly FinancialArgument[],
  { charge = () => {} }: { charge?: Charge } = {},
): number {
  charge();
  const result = computed(name, args, charge);
  return Number.isFinite(result) ? result : fail(6);
}

function computed(name: string, args: readonly FinancialArgument[], charge: Charge): number {
  const method = methods.get(name);
  if (method) return method(...(args as number[]));
  const search = searches.get(name) ?? fail(5);
  return search(charge, ...(args as never[]));
}

function fail(number: number): never {
  throw new VbaError(number);
}

// --- Annuities ------------------------------------------------------------------

function future(rate: number, periods: number, pmt: number, pv = 0, due = 0): number {
  if (rate === 0) return -pv - pmt * periods;
  const growth = (1 + rate) ** periods;
  return -pv * growth - (pmt / rate) * timing(rate, due) * (growth - 1);
}

function payment(rate: number, periods: number, pv: number, fv = 0, due = 0): number {
  if (periods === 0) fail(5);
  if (rate === 0) return (-fv - pv) / periods;
  const growth = (1 + rate) ** periods;
  return ((-fv - pv * growth) / (timing(rate, due) * (growth - 1))) * rate;
}

/** The interest in one payment. A period may be broken off, such as 3.5. */
function interest(
  rate: number,
  period: number,
  periods: number,
  pv: number,
  fv = 0,
  due = 0,
): number {
  if (period <= 0 || period >= periods + 1) fail(5);
  if (due && period === 1) return 0;
  const pmt = payment(rate, periods, pv, fv, due);
  const owed = due ? future(rate, period - 2, pmt, pv + pmt) : future(rate, period - 1, pmt, pv);
  return owed * rate;
}

function principal(
  rate: number,
  period: number,
  periods: number,
  pv: number,
  fv = 0,
  due = 0,
): number {
  if (period <= 0 || period >= periods + 1) fail(5);
  return payment(rate, periods, pv, fv, due) - interest(rate, period, periods, pv, fv, due);
}

function present(rate: number, periods: number, pmt: number, fv = 0, due = 0): number {
  if (rate === 0) return -fv - pmt * periods;
  const growth = (1 + rate) ** periods;
  return -(fv + pmt * timing(rate, due) * ((growth - 1) / rate)) / growth;
}

function periodCount(rate: number, pmt: number, pv: number, fv = 0, due = 0): number {
  if (rate <= -1) fail(5);
  if (rate === 0) return pmt === 0 ? fail(5) : -(pv + fv) / pmt;
  const forever = (pmt * timing(rate, due)) / rate; // worth of endless payments
  let end = -fv + forever;
  let start = pv + forever;
  if (end < 0 && start < 0) [end, start] = [-end, -start];
  else if (end <= 0 || start <= 0) fail(5);
  return (Math.log(end) - Math.log(start)) / Math.log(1 + rate);
}

// --- Depreciation ---------------------------------------------------------------

function straightLine(cost: number, salvage: number, life: number): number {
  return life === 0 ? fail(5) : (cost - salvage) / life;
}

function digitSum(cost: number, salvage: number, life: number, period: number): number {
  if (salvage < 0 || period > life || period <= 0) fail(5);
  return ((cost - salvage) / (life * (life + 1))) * (life + 1 - period) * 2;
}

/** Lives of up to two periods have rules of their own, which pass over the factor. */
function decliningBalance(
  cost: number,
  salvage: number,
  life: number,
  period: number,
  factor = 2,
): number {
  if (factor <= 0 || salvage < 0 || period <= 0 || period > life) fail(5);
  if (cost <= 0) return 0;
  if (life < 2) return cost - salvage;
  if (life === 2) return period > 1 ? 0 : cost - salvage;
  if (period <= 1) return Math.min((cost * factor) / life, cost - salvage);
  const kept = (life - factor) / life;
  const value = ((factor * cost) / life) * kept ** (period - 1);
  const excess = cost * (1 - kept ** period) - cost + salvage; // below the salvage value
  return Math.max(0, value - Math.max(0, excess));
}

// --- Flows of money -------------------------------------------------------------

function netPresent(charge: Charge, rate: number, flows: readonly number[]): number {
  if (rate === -1 || flows.length === 0) fail(5);
  return discounted(rate, flows, 0, charge);
}

function modifiedReturn(
  charge: Charge,
  flows: readonly number[],
  financeRate: number,
  reinvestRate: number,
): number {
  const count = flows.length;
  if (financeRate === -1 || reinvestRate === -1 || count < 2) fail(5);
  const paid = discounted(financeRate, flows, -1, charge);
  if (paid === 0) fail(11);
  const received = discounted(reinvestRate, flows, 1, charge);
  const ratio = (-received * (1 + reinvestRate) ** count) / (paid * (1 + financeRate));
  return ratio < 0 ? fail(5) : ratio ** (1 / (count - 1)) - 1;
}

/** The first flow, too, is discounted by a period. A sign other than 0 passes over the flows of the other. */
function discounted(rate: number, flows: readonly number[], sign: number, charge: Charge): number {
  let factor = 1;
  let total = 0;
  for (const flow of flows) {
    charge();
    factor += factor * rate;
    if (flow * sign >= 0) total += flow / factor;
  }
  return total;
}
