// Equal payments over many periods, as worksheets calculate them. Rates are for one
// period, money paid out is negative and money received positive, and payments are due
// at the end of a period unless the type is anything but 0.

import { failWith } from "../../formula/values/worksheet-errors";

/** What one unit grows to. */
export function growth(rate: number, periods: number): number {
  return (1 + rate) ** periods;
}

/** What payments of one unit grow to; exact for the smallest rates too. */
export function annuity(rate: number, periods: number): number {
  if (rate === 0) return periods;
  if (rate > -1) return Math.expm1(periods * Math.log1p(rate)) / rate;
  return (growth(rate, periods) - 1) / rate;
}

/** What a payment at the beginning of a period earns until its end. */
export function timing(rate: number, type: number): number {
  return type === 0 ? 1 : 1 + rate;
}

export function payment(rate: number, periods: number, pv: number, fv = 0, type = 0): number {
  if (periods === 0 || rate <= -1) failWith("#NUM!");
  const grown = pv * growth(rate, periods) + fv;
  return -grown / (annuity(rate, periods) * timing(rate, type));
}

export function future(rate: number, periods: number, pmt: number, pv = 0, type = 0): number {
  return -(pv * growth(rate, periods) + pmt * timing(rate, type) * annuity(rate, periods));
}

export function present(rate: number, periods: number, pmt: number, fv = 0, type = 0): number {
  const grown = growth(rate, periods);
  if (grown === 0) failWith("#DIV/0!");
  return -(fv + pmt * timing(rate, type) * annuity(rate, periods)) / grown;
}

export function periodCount(rate: number, pmt: number, pv: number, fv = 0, type = 0): number {
  if (rate <= -1) failWith("#NUM!");
  if (rate === 0) return pmt === 0 ? failWith("#DIV/0!") : -(pv + fv) / pmt;
  const due = pmt * timing(rate, type);
  return Math.log((due - fv * rate) / (pv * rate + due)) / Math.log1p(rate);
}

/** The interest in one payment. A period may be broken off, such as 3.5. */
export function interest(
  rate: number,
  period: number,
  periods: number,
  pv: number,
  fv = 0,
  type = 0,
): number {
  const whole = Math.trunc(period);
  if (whole < 1 || whole > periods || periods <= 0 || rate <= -1) failWith("#NUM!");
  if (rate === 0 || (type !== 0 && period === 1)) return 0;
  const pmt = payment(rate, periods, pv, fv, type);
  const owed =
    type === 0 ? future(rate, period - 1, pmt, pv) : future(rate, period - 2, pmt, pv + pmt);
  return owed * rate;
}

export function principal(
  rate: number,
  period: number,
  periods: number,
  pv: number,
  fv = 0,
  type = 0,
): number {
  return payment(rate, periods, pv, fv, type) - interest(rate, period, periods, pv, fv, type);
}
