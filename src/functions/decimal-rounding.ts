// Rounds the digits that people see. The decimal point is moved in the text of the
// number, because multiplying makes 100.49999999999999 of 1.005.

import { failWith } from "./worksheet-errors";

export type Rounding = "ROUND" | "ROUNDUP" | "ROUNDDOWN" | "TRUNC";

const smallestExponent = -308; // of a number in full precision
const reliableDigits = 15;

/** Halves go away from zero. Digits below zero round to tens, hundreds and so on. */
export function round(value: number, digits: number, name: Rounding): number {
  if (value === 0) return 0;
  const places = Math.trunc(digits);
  if (places < smallestExponent) return name === "ROUNDUP" ? failWith("#NUM!") : 0;
  const absolute = Math.abs(value);
  if (places + Math.floor(Math.log10(absolute)) >= reliableDigits) return value;
  return Math.sign(value) * shift(wholeNumber(shift(absolute, places), places, name), -places);
}

function wholeNumber(scaled: number, places: number, name: Rounding): number {
  if (name === "ROUND") return Math.floor(scaled + 0.5);
  // A value too small to show at this scale is still rounded up to one unit.
  if (name === "ROUNDUP" && places < -smallestExponent) return Math.ceil(scaled) || 1;
  return Math.floor(scaled);
}

/** Moves the decimal point by so many places, to the right for positive ones. */
export function shift(value: number, places: number): number {
  const [coefficient, exponent = "0"] = String(value).split("e");
  return Number(`${coefficient}e${Number(exponent) + places}`);
}
