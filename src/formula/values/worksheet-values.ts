// Conversions between worksheet values that formulas and functions share. There
// are several ways to read a text as a number, and each has its place:
//
// - `plainNumber`: operators and index arguments; "" is 0, "0x10" is 16;
// - `worksheetCoerceNumber`: number arguments; "$1,234.50" and "12%" count, "" fails;
// - `decimalNumber`: the SUM family, criteria and financial functions; plain decimals.

import { refuse, severalValues } from "../refusal";
import type { FormulaValue, ScalarValue } from "../types";
import { failWith } from "./worksheet-errors";

export const longestWorksheetText = 32_767; // UTF-16 code units

/**
 * What functions such as VLOOKUP and IF give for a blank cell: 0 for whoever calculates,
 * and the empty text for whoever needs a text. No calculation gives a negative zero.
 */
export const blankValue = -0;

export function isBlankValue(value: FormulaValue | undefined): boolean {
  return Object.is(value, blankValue);
}

/**
 * The value that stands where only one belongs: a range of one cell is that cell. Other
 * programs calculate with each value of a longer list, and one result for all of them would
 * go unnoticed.
 */
export function singleValue(value: FormulaValue, reason = severalValues): ScalarValue {
  if (typeof value !== "object") return value;
  return value.length === 1 ? value[0]! : refuse(reason);
}

/**
 * The number that an operator or an index argument reads. It may be infinite or
 * not a number: callers test for that.
 */
export function plainNumber(value: FormulaValue | undefined): number {
  return value === undefined ? NaN : Number(singleValue(value));
}

const decimal = /^[+-]?(?:(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i;
const currencySign = /^([+-]?)\$\s*/;

/** The finite number of a function's number argument, or "#VALUE!". */
export function worksheetCoerceNumber(written: FormulaValue): number {
  const value = singleValue(written);
  const number = typeof value === "string" ? numberFromText(value) : Number(value);
  if (!Number.isFinite(number)) failWith("#VALUE!");
  return number + 0;
}

/** What functions such as ROUND read in a text, or NaN. */
function numberFromText(written: string): number {
  let text = written.trim();
  const isPercentage = text.endsWith("%");
  if (isPercentage) text = text.slice(0, -1).trimEnd();
  text = text.replace(currencySign, "$1");
  if (!decimal.test(text)) return NaN;
  const number = Number(text.replaceAll(",", ""));
  return isPercentage ? number / 100 : number;
}

const plainDecimal = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*$/i;

/** The finite number that a text holds, with nothing but white space around it. */
export function decimalNumber(text: string): number | undefined {
  const number = plainDecimal.test(text) ? Number(text) : NaN;
  return Number.isFinite(number) ? number : undefined;
}

/** A result that is no finite number is "#NUM!". There is no negative zero in a worksheet. */
export function finiteResult(number: number): number {
  return Number.isFinite(number) ? number + 0 : failWith("#NUM!");
}

/** A number as worksheets show it: 15 digits, and "1E+20" from 21 characters on. */
export function worksheetNumberText(number: number): string {
  if (!Number.isFinite(number)) failWith("#NUM!");
  if (number === 0) return "0";
  const sign = number < 0 ? "-" : "";
  const [coefficient, exponentText] = Math.abs(number).toExponential(14).split("e");
  const exponent = Number(exponentText);
  const digits = coefficient!.replace(".", "").replace(/0+$/, "");
  const fixed = fixedDigits(digits, exponent + 1);
  if (fixed.length <= 20) return sign + fixed;
  const fraction = digits.length > 1 ? `.${digits.slice(1)}` : "";
  const exponentDigits = String(Math.abs(exponent)).padStart(2, "0");
  return `${sign}${digits[0]}${fraction}E${exponent < 0 ? "-" : "+"}${exponentDigits}`;
}

/** Writes digits with the decimal point after so many of them, filled up with zeros. */
function fixedDigits(digits: string, point: number): string {
  if (point <= 0) return `0.${"0".repeat(-point)}${digits}`;
  if (point >= digits.length) return digits.padEnd(point, "0");
  return `${digits.slice(0, point)}.${digits.slice(point)}`;
}

/** The text of a single value. One over the longest fails with "#VALUE!". */
export function worksheetText(written: FormulaValue = ""): string {
  const value = singleValue(written);
  if (isBlankValue(value)) return "";
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value === "number") return worksheetNumberText(value);
  return value.length > longestWorksheetText ? failWith("#VALUE!") : value;
}
