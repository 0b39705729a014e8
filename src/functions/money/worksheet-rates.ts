// The interest rates that IRR and RATE of worksheets search for.

import { failWith } from "../../formula/values/worksheet-errors";
import { VbaError } from "../vba-errors";
import { annuity, growth, timing } from "./annuities";
import { financialNumber } from "./vba-financial";
import { type Charge, nearestInternalRate } from "./vba-rates";

const mostSteps = 20;
const closeEnough = 1e-10;

type Search = {
  balanceAt: (rate: number) => { balance: number; slope: number };
  /** Goes on above a rate of −100 % when a step leads below it, instead of giving up. */
  staysAbove: boolean;
  charge: Charge;
};

/** The rate at which the values are worth nothing. */
export function internalRate(charge: Charge, values: readonly number[], guess = 0.1): number {
  if (guess <= -1) failWith("#VALUE!");
  if (!values.some((value) => value > 0) || !values.some((value) => value < 0)) failWith("#NUM!");
  const found = searchedRate(guess, {
    balanceAt: (rate) => presentWorth(charge, values, rate),
    staysAbove: true,
    charge,
  });
  return found ?? nearestInternalRate(values, guess, charge) ?? failWith("#NUM!");
}

/** The worth at the time of the first value. */
function presentWorth(charge: Charge, values: readonly number[], rate: number) {
  let balance = 0;
  let slope = 0;
  let factor = 1;
  for (const [period, value] of values.entries()) {
    charge();
    balance += value / factor;
    factor *= 1 + rate;
    slope -= (period * value) / factor;
  }
  return { balance, slope };
}

/** The rate of an annuity, for each period. */
export function annuityRate(
  charge: Charge,
  periods: number,
  pmt: number,
  pv: number,
  fv = 0,
  type = 0,
  guess = 0.1,
): number {
  if (periods <= 0) failWith("#NUM!");
  if (guess <= -1) failWith("#VALUE!");
  // What is paid at once was never lent. Otherwise, losing everything would seem to come out even.
  if (type !== 0 && fv === 0) return annuityRate(charge, periods - 1, pmt, pv + pmt, 0, 0, guess);
  if (pmt === 0) return pv * fv < 0 ? Math.expm1(Math.log(-fv / pv) / periods) : failWith("#NUM!");
  const found = searchedRate(guess, {
    balanceAt(rate) {
      const payments = annuity(rate, periods);
      const grown = growth(rate, periods);
      const due = timing(rate, type);
      const growthSlope = periods * (1 + rate) ** (periods - 1);
      const paymentsSlope =
        Math.abs(rate) < 1e-7
          ? (periods * (periods - 1)) / 2 + (rate * periods * (periods - 1) * (periods - 2)) / 3
          : (growthSlope - payments) / rate;
      return {
        balance: pv * grown + pmt * due * payments + fv,
        slope: pv * growthSlope + pmt * ((type === 0 ? 0 : payments) + due * paymentsSlope),
      };
    },
    staysAbove: false,
    charge,
  });
  return found ?? slowlySearchedRate(charge, [periods, pmt, pv, fv, type, guess]);
}

function slowlySearchedRate(charge: Charge, args: readonly number[]): number {
  try {
    return financialNumber("rate", args, { charge });
  } catch (failure) {
    if (failure instanceof VbaError) failWith("#NUM!");
    throw failure;
  }
}

/** Newton's method; nothing where it does not settle. */
function searchedRate(
  guess: number,
  { balanceAt, staysAbove, charge }: Search,
): number | undefined {
  let rate = guess;
  for (let count = 0; count < mostSteps; count++) {
    charge();
    const { balance, slope } = balanceAt(rate);
    if (balance === 0) return rate;
    if (!Number.isFinite(slope) || slope === 0) return undefined;
    let next = rate - balance / slope;
    if (staysAbove && next <= -1) next = (rate - 1) / 2;
    if (!Number.isFinite(next) || next <= -1) return undefined;
    if (Math.abs(next - rate) <= closeEnough) return next;
    rate = next;
  }
  return undefined;
}
