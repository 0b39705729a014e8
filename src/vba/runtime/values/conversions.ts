// From one kind of number to another, with the rounding and the ranges of macros.
// What doesn't fit raises error 6, what is no number error 13, and Null error 94.

import { VbaError } from "../../../functions/vba-errors";
import { vbaFailure } from "./failures";
import {
  currencyNumber,
  currencyScale,
  dateNumber,
  decimalNumber,
  doubleNumber,
  fitsDecimal,
  longLongNumber,
  overflow,
  singleNumber,
  type FloatKind,
  type VbaDecimal,
  type VbaFloat,
  type VbaNumericValue,
  wholeNumber,
  holds,
  type WholeKind,
} from "./numbers";
import { decimalText } from "./number-text";
import { isNumericText, numericRatio, roundEven, roundRatio } from "./ratios";
import { isVbaNull, isVbaNumeric, type VbaValue } from "./vba-value";

/** The value as a float. Empty is 0 and True is -1. */
export function numericNumber(value: VbaValue): number {
  if (typeof value === "number") return value;
  if (value === undefined) return 0;
  if (typeof value === "boolean") return value ? -1 : 0;
  if (typeof value === "string") return textNumber(value);
  if (isVbaNull(value)) throw new VbaError(94);
  if (value.tag !== "number") throw new VbaError(13);
  switch (value.kind) {
    case "currency":
      return Number(value.scaled) / Number(currencyScale);
    case "longlong":
      return Number(value.integer);
    case "decimal":
      return Number(decimalText(value));
    default:
      return value.value;
  }
}

function textNumber(text: string): number {
  if (!isNumericText(text)) throw new VbaError(13);
  const number = Number(text);
  return Number.isFinite(number) ? number : overflow();
}

/** A number of that kind. The kind is a declared one, so it may turn out to be none. */
export function coerceNumeric(kind: FloatKind, value: VbaValue): VbaFloat;
export function coerceNumeric(kind: string, value: VbaValue): VbaNumericValue;
export function coerceNumeric(kind: string, value: VbaValue): VbaNumericValue {
  if (isVbaNumeric(value) && value.kind === kind) return value;
  switch (kind) {
    case "byte":
    case "integer":
    case "long":
      return wholeNumber(kind, roundedNumber(value));
    case "single":
      return singleNumber(numericNumber(value));
    case "double":
      return doubleNumber(numericNumber(value));
    case "date":
      return dateNumber(numericNumber(value));
    case "currency": {
      const [numerator, denominator] = numericRatio(value);
      return currencyNumber(roundRatio(numerator * currencyScale, denominator));
    }
    case "longlong":
      return longLongNumber(roundRatio(...numericRatio(value)));
    case "decimal":
      return toDecimal(value);
    default:
      throw vbaFailure("Unsupported VBA numeric type ", kind);
  }
}

/** Rounded from the exact value: a text may lie nearer to a half than any float. */
function roundedNumber(value: VbaValue): number {
  if (Number.isInteger(value)) return value as number;
  if (isFloating(value)) return roundEven(numericNumber(value));
  return Number(roundRatio(...numericRatio(value)));
}

/** Whether the value is kept as a float, or reads as a small whole number. */
function isFloating(value: VbaValue): boolean {
  if (typeof value === "string") return false;
  return !isVbaNumeric(value) || "value" in value;
}

// --- Decimal --------------------------------------------------------------------

const mostPlaces = 28;

function toDecimal(value: VbaValue): VbaDecimal {
  if (typeof value === "number") return floatingDecimal(value);
  if (isVbaNumeric(value)) {
    if (value.kind === "decimal") return value;
    if (value.kind === "single") return floatingDecimal(value.value, true);
    if (value.kind === "double" || value.kind === "date") return floatingDecimal(value.value);
  }
  return decimalFromRatio(...numericRatio(value));
}

/** As many decimal places as there is room for. */
export function decimalFromRatio(
  numerator: bigint,
  denominator: bigint,
  maximumPlaces = mostPlaces,
): VbaDecimal {
  if (!Number.isInteger(maximumPlaces) || maximumPlaces < 0 || maximumPlaces > mostPlaces)
    throw new VbaError(5);
  for (let places = maximumPlaces; places >= 0; places--) {
    const coefficient = roundRatio(numerator * 10n ** BigInt(places), denominator);
    if (fitsDecimal(coefficient)) return decimalNumber(coefficient, places);
  }
  return overflow();
}

export function decimalRound(value: VbaValue, places: number): VbaDecimal {
  return decimalFromRatio(...numericRatio(value), Math.min(mostPlaces, places));
}

const powersOfTen = Array.from({ length: mostPlaces + 1 }, (_, power) => Number(`1e${power}`));
const bits = new DataView(new ArrayBuffer(8));

/** The power of two next above the number, as its layout tells. */
function binaryExponent(number: number, single: boolean): number {
  if (single) {
    bits.setFloat32(0, number);
    return ((bits.getUint32(0) >>> 23) & 0xff) - 126;
  }
  bits.setFloat64(0, number);
  return ((bits.getUint32(0) >>> 20) & 0x7ff) - 1_022;
}

/** The Decimal of a float's 15 significant digits, or of a Single's 7. */
function floatingDecimal(number: number, single = false): VbaDecimal {
  const precision = single ? 7 : 15;
  const exponent = binaryExponent(number, single);
  if (exponent < -94) return decimalNumber(0n, 0);
  if (exponent > 96) overflow();
  let places = precision - 1 - Math.floor((exponent * 19_728) / 65_536); // log10(2)
  let scaled = Math.abs(number);
  if (places >= 0) {
    places = Math.min(places, mostPlaces);
    scaled *= powersOfTen[places]!;
  } else if (places !== -1 || scaled >= powersOfTen[precision]!) scaled /= powersOfTen[-places]!;
  else places = 0;
  if (scaled < powersOfTen[precision - 1]! && places < mostPlaces) {
    scaled *= 10;
    places++;
  }
  const coefficient = BigInt(roundEven(scaled)) * (number < 0 ? -1n : 1n);
  return places < 0
    ? decimalFromRatio(coefficient * 10n ** BigInt(-places), 1n)
    : decimalFromRatio(coefficient, 10n ** BigInt(places));
}

// --- Literals -------------------------------------------------------------------

/** A number as code writes it. Its kind is that of the character behind it, if any. */
export function numericLiteral(raw: string, kind?: string): VbaNumericValue {
  if (/^&[ho]/i.test(raw)) return radixLiteral(raw, kind);
  if (kind === "currency" || kind === "longlong") return coerceNumeric(kind, raw);
  const number = Number(raw);
  return coerceNumeric(kind ?? literalKind(raw, number), number);
}

function literalKind(raw: string, number: number): string {
  if (/[.e]/i.test(raw)) return "double";
  return (["integer", "long"] as const).find((whole) => holds(whole, number)) ?? "double";
}

/** The upper half of its width stands for the negative numbers: &HFFFF is -1. */
function radixLiteral(raw: string, kind: string | undefined): VbaNumericValue {
  if (kind !== undefined && kind !== "integer" && kind !== "long")
    throw vbaFailure("Unsupported type-declaration character on a radix integer literal");
  const number = parseInt(raw.slice(2), raw[1]!.toLowerCase() === "h" ? 16 : 8);
  const result: WholeKind = kind ?? (number <= 0xffff ? "integer" : "long");
  const size = result === "integer" ? 2 ** 16 : 2 ** 32;
  if (number >= size) overflow();
  return wholeNumber(result, number >= size / 2 ? number - size : number);
}

/** Office objects and collections take plain floats. */
export function numericForOffice(value: VbaValue): VbaValue {
  return isVbaNumeric(value) ? numericNumber(value) : value;
}
