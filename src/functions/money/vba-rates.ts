// The interest rates that the macro functions IRR and Rate search for: those at which
// a sequence of payments comes out even.

import { VbaError } from "../vba-errors";
import { timing } from "./annuities";
import { nearestRate } from "./nearest-rate";

/** Called for each unit of work, so that the caller can set a limit. */
export type Charge = () => void;

const step = 0.00001; // between two points where the search has to move one
const epsilon = 0.0000001;
const mostSteps = 40;

type Search = {
  balance: (rate: number) => number;
  secondPoint: (first: number, balance: number) => number;
  isSettled: (balance: number, change: number) => boolean;
  charge: Charge;
};

/** Internal rate of return: the rate at which the values are worth nothing. */
export function irr(charge: Charge, values: readonly number[], guess = 0.1): number {
  if (guess <= -1 || values.length < 2) throw new VbaError(5);
  let scale = 0;
  for (const value of values) {
    charge();
    scale = Math.max(scale, Math.abs(value));
  }
  const balance = (rate: number) => presentCash(values, rate, charge);
  const found = searchedRate(guess, {
    balance,
    secondPoint: (first, balance) => (balance > 0 ? first + step : first - step),
    isSettled: (balance, change) =>
      Math.abs(balance) < scale * epsilon * 0.01 && Math.abs(change) < epsilon,
    charge,
  });
  return found ?? nearestInternalRate(values, guess, charge) ?? fail();
}

/** Where the usual search for an internal rate does not settle, which long loans are enough for. */
export function nearestInternalRate(
  values: readonly number[],
  guess: number,
  charge: Charge,
): number | undefined {
  return nearestRate(
    charged(charge, (rate) => presentCash(values, rate, charge)),
    guess,
    values,
  );
}

/** The rate of an annuity, for each period. */
export function rateOf(
  charge: Charge,
  periods: number,
  pmt: number,
  pv: number,
  fv = 0,
  due = 0,
  guess = 0.1,
): number {
  if (periods <= 0) throw new VbaError(5);
  // What is paid at once was never lent, as in worksheets.
  if (due !== 0 && fv === 0) return rateOf(charge, periods - 1, pmt, pv + pmt, 0, 0, guess);
  const balance = (rate: number) => annuityBalance(rate, periods, pmt, pv, fv, due);
  const found = searchedRate(guess, {
    balance,
    secondPoint: (first, balance) => (balance > 0 ? first / 2 : first * 2),
    isSettled: (balance) => Math.abs(balance) < epsilon,
    charge,
  });
  // Loans of millions never come as near to zero as the search wants.
  const flows = due ? [pv + pmt, pmt, fv] : [pv, pmt, pmt + fv];
  return found ?? nearestRate(charged(charge, balance), guess, flows) ?? fail();
}

/** The secant method; nothing where it does not settle. Nobody loses more than everything. */
function searchedRate(guess: number, search: Search): number | undefined {
  const { balance, secondPoint, isSettled, charge } = search;
  let a = guess;
  let balanceA = balance(a);
  let b = secondPoint(a, balanceA);
  if (b <= -1) return undefined;
  let balanceB = balance(b);
  for (let count = 0; count < mostSteps; count++) {
    charge();
    if (balanceB === balanceA) {
      a += b > a ? -step : step;
      balanceA = balance(a);
      if (balanceB === balanceA) return undefined;
    }
    a = b - ((b - a) * balanceB) / (balanceB - balanceA);
    if (a <= -1) a = (b - 1) * 0.5;
    balanceA = balance(a);
    if (isSettled(balanceA, a - b)) return a;
    [a, b, balanceA, balanceB] = [b, a, balanceB, balanceA];
  }
  return undefined;
}

function charged(charge: Charge, balance: (rate: number) => number): (rate: number) => number {
  return (rate) => {
    charge();
    return balance(rate);
  };
}

function fail(): never {
  throw new VbaError(5);
}

/** What the values are worth at the time of the first that is not zero. */
function presentCash(values: readonly number[], rate: number, charge: Charge): number {
  let first = 0;
  for (; values[first] === 0; first++) charge();
  let total = 0;
  for (let at = values.length - 1; at >= first; at--) {
    charge();
    total = total / (1 + rate) + values[at]!;
  }
  return total;
}

/** What is left over after the last payment. */
function annuityBalance(
  rate: number,
  periods: number,
  pmt: number,
  pv: number,
  fv: number,
  due: number,
): number {
  if (rate === 0) return pv + pmt * periods + fv;
  const growth = (1 + rate) ** periods;
  return pv * growth + (pmt * timing(rate, due) * (growth - 1)) / rate + fv;
}
