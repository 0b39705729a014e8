// The numbers of macros. Each knows its kind, since results depend on it: an Integer
// overflows where a Long goes on. Currency, LongLong and Decimal are kept exactly, as
// whole numbers of any length; the other kinds are floats that stay within their
// kind's range. No number ever changes.

import { VbaError } from "../../../functions/vba-errors";

export type FloatKind = "byte" | "integer" | "long" | "single" | "double" | "date";
export type NumericKind = FloatKind | "currency" | "longlong" | "decimal";

/** A Date counts the days since 30 December 1899; its fraction is the time of day. */
export type VbaFloat = {
  readonly tag: "number";
  readonly kind: FloatKind;
  readonly value: number;
};

type VbaCurrency = {
  readonly tag: "number";
  readonly kind: "currency";
  readonly scaled: bigint; // ten-thousandths
};

type VbaLongLong = {
  readonly tag: "number";
  readonly kind: "longlong";
  readonly integer: bigint;
};

/** The coefficient divided by ten to the power of `places`, without zeros at its end. */
export type VbaDecimal = {
  readonly tag: "number";
  readonly kind: "decimal";
  readonly coefficient: bigint;
  readonly places: number; // 0 to 28
};

export type VbaNumericValue = VbaFloat | VbaCurrency | VbaLongLong | VbaDecimal;

export const currencyScale = 10_000n;

const smallest64 = -(2n ** 63n);
const largest64 = 2n ** 63n - 1n;
const largestCoefficient = 2n ** 96n - 1n;

/** What the kinds of whole numbers hold. */
const ranges = {
  byte: { least: 0, most: 255 },
  integer: { least: -32_768, most: 32_767 },
  long: { least: -2_147_483_648, most: 2_147_483_647 },
} as const;

export type WholeKind = keyof typeof ranges;

export const firstDay = -657_434; // 1 January 100
export const lastDay = 2_958_465; // 31 December 9999

export function overflow(): never {
  throw new VbaError(6);
}

export function holds(kind: WholeKind, whole: number): boolean {
  const { least, most } = ranges[kind];
  return whole >= least && whole <= most;
}

export function wholeNumber(kind: WholeKind, whole: number): VbaFloat {
  if (!holds(kind, whole)) overflow();
  return { tag: "number", kind, value: whole + 0 }; // no whole number is a negative zero
}

export function longNumber(whole: number): VbaFloat {
  return wholeNumber("long", whole);
}

export function doubleNumber(value: number): VbaFloat {
  if (!Number.isFinite(value)) overflow();
  return { tag: "number", kind: "double", value };
}

export function singleNumber(value: number): VbaFloat {
  const single = Math.fround(value);
  if (!Number.isFinite(single)) overflow();
  return { tag: "number", kind: "single", value: single };
}

export function dateNumber(serial: number): VbaFloat {
  const day = Math.trunc(serial);
  if (!(day >= firstDay && day <= lastDay)) overflow();
  return { tag: "number", kind: "date", value: serial };
}

export function currencyNumber(scaled: bigint): VbaCurrency {
  return { tag: "number", kind: "currency", scaled: within64(scaled) };
}

export function longLongNumber(integer: bigint): VbaLongLong {
  return { tag: "number", kind: "longlong", integer: within64(integer) };
}

function within64(integer: bigint): bigint {
  return integer < smallest64 || integer > largest64 ? overflow() : integer;
}

export function fitsDecimal(coefficient: bigint): boolean {
  return coefficient <= largestCoefficient && coefficient >= -largestCoefficient;
}

export function decimalNumber(coefficient: bigint, places: number): VbaDecimal {
  while (places > 0 && coefficient % 10n === 0n) {
    coefficient /= 10n;
    places--;
  }
  return { tag: "number", kind: "decimal", coefficient, places };
}
