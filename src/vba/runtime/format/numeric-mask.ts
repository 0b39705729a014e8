// Numbers under one section of a mask: plain ones such as #,##0.00, scientific ones, and
// those with other characters between the digits, such as (###) ###-####. The value is
// the magnitude of an exact ratio; halves are rounded up.

import { vbaFailure } from "../values/failures";
import { grouped, rounded } from "./display-formats";
import { isSpecial, type MaskToken, openText, type Section, shownText } from "./mask";
import { numericSlots } from "./interleaved-mask";

/**
 * Writes the magnitude of a ratio under one mask section, in BigInt throughout, so no digit is
 * lost to floating point. numericMask looks at the stretch from the first digit place to the last
 * and passes it on to plainText, scientificText or, for irregular masks, numericSlots. Percent
 * signs and scaling commas change the ratio before it is rounded. The sign is not worked out here:
 * the caller says whether a minus is wanted.
 */
const mostPercents = 4;

export const isSlot = (token: MaskToken) => isSpecial(token, "0#");

function percentFactor(tokens: Section): bigint {
  // Each unquoted % counts, wherever it stands in the section: two of them multiply by 10,000. The
  // signs themselves stay in the mask as text.
  const percents = tokens.filter((token) => isSpecial(token, "%")).length;
  if (percents > mostPercents) throw vbaFailure("VBA Format percentage scaling limit reached.");
  return 100n ** BigInt(percents);
}

/** How many commas stand at a place; behind the last digit, each divides by a thousand. */
export function commasAt(tokens: Section, start: number): number {
  let end = start;
  while (tokens[end] && isSpecial(tokens[end]!, ",")) end++;
  return end - start;
}

const thousands = (commas: number) => 1_000n ** BigInt(commas);

/** The value in units of the last digit that the section shows. */
export function scaled(
  numerator: bigint,
  denominator: bigint,
  tokens: Section,
): { precision: number; value: bigint } {
  const point = tokens.findIndex((token) => isSpecial(token, "."));
  const integerPart = point < 0 ? tokens : tokens.slice(0, point);
  const lastInteger = integerPart.findLastIndex(isSlot);
  const precision = point < 0 ? 0 : tokens.slice(point).filter(isSlot).length;
  // Only commas right behind the last integer digit scale. Under #,##0,.0 the number 1234567 is
  // divided by 1,000 and gives precision 1 and value 12346.
  const divisor = thousands(commasAt(tokens, lastInteger + 1));
  const value = rounded(numerator * percentFactor(tokens), denominator * divisor, precision);
  return { precision, value };
}

/** Whether the value shows as zero. */
export function numericRoundedZero(
  numerator: bigint,
  denominator: bigint,
  tokens: Section,
): boolean {
  // A scientific mask moves the point to the first digit that isn't zero, and a mask without digit
  // places shows no number, so here only an exact zero counts.
  if (/e[+-].*[0#]/i.test(openText(tokens)) || !tokens.some(isSlot)) return numerator === 0n;
  return scaled(numerator, denominator, tokens).value === 0n;
}

const scientificForm = /^[0#](?:\.([0#]+))?([Ee])([+-])([0#]+)$/;
const plainForm = /^([0#,]+)(?:(\.)([0#]*))?$/;

export function numericMask(
  numerator: bigint,
  denominator: bigint,
  tokens: Section,
  automaticSign: boolean,
): string {
  const first = tokens.findIndex(isSlot);
  // Without a digit place the text stands alone, even when a minus was asked for.
  if (first < 0) return shownText(tokens);
  const last = tokens.findLastIndex(isSlot);
  const body = tokens.slice(first, last + 1);
  const form = shownText(body);
  const scientific = scientificForm.exec(form);
  const plain = plainForm.exec(form);
  // plainText just counts the zeros, which is right only for # before 0 in the integer part and 0
  // before # in the fraction. Other orders, such as 0#, go to numericSlots.
  const isOrdered =
    !plain || (/^#*0*$/.test(plain[1]!.replaceAll(",", "")) && /^0*#*$/.test(plain[3] ?? ""));
  // The body begins at the first digit place, so in .00 it would be taken for the integer mask 00.
  const hasEarlyPoint = tokens.slice(0, first).some((token) => isSpecial(token, "."));
  // The form no longer tells quoted characters from open ones, so a quoted 0 would pass for a
  // digit place without the check for literals.
  const isInterleaved =
    body.some(({ literal }) => literal) || (!scientific && !plain) || !isOrdered || hasEarlyPoint;
  if (isInterleaved) return numericSlots(numerator, denominator, tokens, automaticSign);
  const commas = commasAt(tokens, last + 1);
  const hasPoint = plain?.[2] !== undefined;
  const value = numerator * percentFactor(tokens);
  // In a plain mask with a point, commas behind the fraction don't scale, though they are left out
  // of the suffix. Those before the point are counted in plainText.
  const divisor = denominator * (hasPoint ? 1n : thousands(commas));
  const output = scientific
    ? scientificText(value, divisor, scientific)
    : plainText(value, divisor, plain!);
  const prefix = shownText(tokens.slice(0, first));
  const suffix = shownText(tokens.slice(last + 1 + commas));
  return `${automaticSign ? "-" : ""}${prefix}${output}${suffix}`;
}

function plainText(
  numerator: bigint,
  denominator: bigint,
  [, whole = "", point, fraction = ""]: RegExpExecArray,
): string {
  const integerPart = point ? whole.replace(/,+$/, "") : whole;
  const divisor = denominator * thousands(whole.length - integerPart.length);
  const places = fraction.length;
  const digits = String(rounded(numerator, divisor, places)).padStart(places + 1, "0");
  const least = integerPart.replace(/[^0]/g, "").length;
  const integral = digits.slice(0, digits.length - places);
  // Under #.## a half shows as .5, since no 0 asks for the integer digit.
  const padded = integral === "0" && least === 0 ? "" : integral.padStart(least, "0");
  const shown = integerPart.includes(",") ? grouped(padded) : padded;
  if (!point) return shown;
  const required = fraction.replace(/[^0]/g, "").length;
  const decimals = digits.slice(digits.length - places);
  // Under 0.0## the decimals 500 keep their required 5 and drop both zeros behind it.
  const rest = decimals.slice(required).replace(/0+$/, "");
  return `${shown}.${decimals.slice(0, required)}${rest}`;
}

function scientificText(
  numerator: bigint,
  denominator: bigint,
  [, fraction = "", letter, sign, exponentDigits = ""]: RegExpExecArray,
): string {
  const places = fraction.length;
  let exponent = decimalExponent(numerator, denominator);
  const power = 10n ** BigInt(Math.abs(exponent));
  let value =
    exponent < 0
      ? rounded(numerator * power, denominator, places)
      : rounded(numerator, denominator * power, places);
  // Rounding can carry into a new digit: 9.96 with one place becomes 100, which is turned into 10
  // with the exponent one higher, so 1.0E+1.
  if (value >= 10n ** BigInt(places + 1)) {
    value /= 10n;
    exponent++;
  }
  const digits = String(value).padStart(places + 1, "0");
  const mark = exponent < 0 ? "-" : sign === "+" ? "+" : "";
  const power10 = String(Math.abs(exponent)).padStart(exponentDigits.length, "0");
  return `${digits[0]}${places > 0 ? `.${digits.slice(1)}` : ""}${letter}${mark}${power10}`;
}

/** The power of ten of the first digit. */
function decimalExponent(numerator: bigint, denominator: bigint): number {
  if (numerator === 0n) return 0;
  // The lengths give the exponent or one more than it. For 250/3 the estimate is 2, but 250 is
  // below 300, so it is 1.
  const estimate = String(numerator).length - String(denominator).length;
  const power = 10n ** BigInt(Math.abs(estimate));
  const isBelow = estimate >= 0 ? numerator < denominator * power : numerator * power < denominator;
  return isBelow ? estimate - 1 : estimate;
}
