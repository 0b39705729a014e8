// Rounds the digits that people see. The decimal point is moved in the text of the
// number, because multiplying makes 100.49999999999999 of 1.005.

import { failWith } from "../../formula/values/worksheet-errors";

type Rounding = "ROUND" | "ROUNDUP" | "ROUNDDOWN" | "TRUNC";

const smallestExponent = -308; // of a number in full precision
const reliableDigits = 15;

/** Halves go away from zero. Digits below zero round to tens, hundreds and so on. */
export function round(value: number, digits: number, name: Rounding): number {
  if (value === 0) return 0;
  const places = Math.trunc(digits);
  if (places < smallestExponent) return name === "ROUNDUP" ? failWith("#NUM!") : 0;
  const absolute = Math.abs(value);
  if (places + Math.floor(Math.log10(absolute)) >= reliableDigits) return value;
  // 7*1.1 is 7.700000000000001, which nobody sees and nobody wants rounded up to 7.8.
  const scaled = shiftText(absolute.toPrecision(reliableDigits), places);
  return Math.sign(value) * shift(wholeNumber(scaled, places, name), -places);
}

function wholeNumber(scaled: number, places: number, name: Rounding): number {
  if (name === "ROUND") return Math.floor(scaled + 0.5);
  // A value too small to show at this scale is still rounded up to one unit.
  if (name === "ROUNDUP" && places < -smallestExponent) return Math.ceil(scaled) || 1;
  return Math.floor(scaled);
}

/** Moves the decimal point by so many places, to the right for positive ones. */
function shift(value: number, places: number): number {
  return shiftText(String(value), places);
}

function shiftText(number: string, places: number): number {
  const [coefficient, exponent = "0"] = number.split("e");
  return Number(`${coefficient}e${Number(exponent) + places}`);
}
