// How numbers and dates are displayed: FormatNumber and its relatives. Only the
// conventions of en-US are known, and any other locale is refused. Numbers are rounded as
// people do it, halves up, from the digits that they show.

import { userLanguage } from "../../../core/model/user-language";
import { monthName, weekdayName } from "../library/date-arithmetic";
import { coerceNumeric, numericNumber } from "../values/conversions";
import { dateParts, dateText } from "../values/dates";
import { VbaError, vbaFailure } from "../values/failures";
import { generalNumericText, numericText } from "../values/number-text";
import { numericRatio, type Ratio } from "../values/ratios";
import { isVbaNull, isVbaNumeric, type VbaValue } from "../values/vba-value";

export function assertVbaDisplayLocale(locale = userLanguage): void {
  if (!/^en-US(-|$)/i.test(locale))
    throw vbaFailure("VBA display formatting for this regional profile is not implemented yet.");
}

/** The exact value of the digits that a number shows. */
export function displayNumericRatio(value: VbaValue): Ratio {
  if (typeof value === "string") {
    numericNumber(value); // refuses what is no number, or too large for a float
    return numericRatio(value);
  }
  if (isVbaNumeric(value)) return numericRatio(numericText(value));
  return numericRatio(typeof value === "number" ? generalNumericText(value) : value);
}

/** The value with that many decimal digits, as a count of its last one. Halves go up. */
export function rounded(numerator: bigint, denominator: bigint, digits: number): bigint {
  const scaled = numerator * 10n ** BigInt(digits);
  const quotient = scaled / denominator;
  return (scaled % denominator) * 2n >= denominator ? quotient + 1n : quotient;
}

/** Commas between groups of three digits. */
export function grouped(digits: string): string {
  return digits.replace(/\B(?=(?:\d{3})+$)/g, ",");
}

function tristate(value: VbaValue, isGiven: boolean, fallback: boolean): boolean {
  const answer = isGiven ? coerceNumeric("integer", value).value : -2;
  if (answer < -2 || answer > 0) throw new VbaError(5);
  return answer === -2 ? fallback : answer === -1;
}

export type NumberFormatName = "formatnumber" | "formatcurrency" | "formatpercent";

/** An option that is left out is undefined. */
export type DisplayOptions = readonly [
  places?: VbaValue,
  leadingDigit?: VbaValue,
  parentheses?: VbaValue,
  grouping?: VbaValue,
];

export function displayVbaNumber(
  name: NumberFormatName,
  value: VbaValue,
  options: DisplayOptions = [],
  locale?: string,
): string {
  assertVbaDisplayLocale(locale);
  const places = decimalPlaces(options[0]);
  const option = (at: number, fallback: boolean) =>
    tristate(options[at], options[at] !== undefined, fallback);
  const leadingDigit = option(1, true);
  const parentheses = option(2, name === "formatcurrency");
  const grouping = option(3, true);
  if (isVbaNull(value)) throw new VbaError(13);
  const [numerator, denominator] = displayNumericRatio(value);
  const isNegative = numerator < 0n;
  const magnitude = (isNegative ? -numerator : numerator) * (name === "formatpercent" ? 100n : 1n);
  const digits = String(rounded(magnitude, denominator, places)).padStart(places + 1, "0");
  const whole = digits.slice(0, digits.length - places);
  const shown = whole === "0" && !leadingDigit && places > 0 ? "" : whole;
  const fraction = places > 0 ? `.${digits.slice(-places)}` : "";
  const sign = name === "formatcurrency" ? "$" : "";
  const unit = name === "formatpercent" ? "%" : "";
  const text = `${sign}${grouping ? grouped(shown) : shown}${fraction}${unit}`;
  if (!isNegative) return text;
  return parentheses ? `(${text})` : `-${text}`;
}

function decimalPlaces(value: VbaValue): number {
  const places = value === undefined ? -1 : coerceNumeric("integer", value).value;
  if (places < -1) throw new VbaError(5);
  if (places > 255)
    throw vbaFailure("VBA display precision above 255 places is not implemented yet.");
  return places === -1 ? 2 : places;
}

/** 0 general, 1 long date, 2 short date, 3 long time, 4 short time. */
export function displayVbaDateTime(value: VbaValue, named?: VbaValue, locale?: string): string {
  assertVbaDisplayLocale(locale);
  const format = named === undefined ? 0 : coerceNumeric("integer", named).value;
  if (format < 0 || format > 4) throw new VbaError(5);
  if (isVbaNull(value)) throw new VbaError(13);
  const { year, month, day, weekday, hour, minute, second } = dateParts(value);
  const two = (number: number) => String(number).padStart(2, "0");
  const fullYear = String(year).padStart(4, "0");
  switch (format) {
    case 1:
      return `${weekdayName(weekday)}, ${monthName(month)} ${day}, ${fullYear}`;
    case 2:
      return `${month}/${day}/${fullYear}`;
    case 3:
      return `${hour % 12 || 12}:${two(minute)}:${two(second)} ${hour < 12 ? "AM" : "PM"}`;
    case 4:
      return `${two(hour)}:${two(minute)}`;
    default:
      return dateText(value);
  }
}
