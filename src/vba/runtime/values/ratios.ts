// Numbers as exact ratios of whole numbers, and how these are rounded. Whatever is
// converted, compared or calculated through a ratio meets no binary rounding.

import { VbaError } from "../../../functions/vba-errors";
import { currencyScale, overflow } from "./numbers";
import type { VbaValue } from "./vba-value";
import { isVbaNull } from "./vba-value";

/** The denominator is above zero. */
export type Ratio = readonly [numerator: bigint, denominator: bigint];

const longestNumber = 2_000; // characters of a text that is read exactly
const largestPower = 1_000; // of ten, in either direction

export function numericRatio(value: VbaValue): Ratio {
  if (value === undefined) return [0n, 1n];
  if (typeof value === "boolean") return [value ? -1n : 0n, 1n];
  if (typeof value === "number") return floatRatio(value);
  if (typeof value === "string") return textRatio(value);
  if (isVbaNull(value)) throw new VbaError(94);
  if (value.tag !== "number") throw new VbaError(13);
  switch (value.kind) {
    case "currency":
      return [value.scaled, currencyScale];
    case "longlong":
      return [value.integer, 1n];
    case "decimal":
      return [value.coefficient, 10n ** BigInt(value.places)];
    default:
      return floatRatio(value.value);
  }
}

const bits = new DataView(new ArrayBuffer(8));

function floatRatio(number: number): Ratio {
  if (Number.isSafeInteger(number)) return [BigInt(number), 1n];
  if (!Number.isFinite(number)) overflow();
  bits.setFloat64(0, number);
  const layout = bits.getBigUint64(0);
  const exponent = Number((layout >> 52n) & 0x7ffn);
  const hidden = exponent === 0 ? 0n : 1n << 52n; // subnormal numbers have none
  const magnitude = (layout & 0xfffffffffffffn) + hidden;
  const mantissa = number < 0 ? -magnitude : magnitude;
  const power = BigInt(Math.max(exponent, 1) - 1_075);
  return power < 0n ? [mantissa, 1n << -power] : [mantissa << power, 1n];
}

const numericForm = /^([+-]?)(?:(\d+)(?:\.(\d*))?|\.(\d+))(?:e([+-]?\d+))?$/i;

/** Whether a macro may read the text as a number: digits, a point, an exponent. */
export function isNumericText(text: string): boolean {
  return numericForm.test(text.trim());
}

function textRatio(text: string): Ratio {
  const parts = numericForm.exec(text.trim());
  if (!parts) throw new VbaError(13);
  const [, sign, whole = "", fraction = "", bare = "", exponent = "0"] = parts;
  const decimals = fraction + bare;
  const power = Number(exponent) - decimals.length;
  if (text.length > longestNumber || Math.abs(power) > largestPower) overflow();
  const digits = BigInt(whole + decimals);
  const integer = sign === "-" ? -digits : digits;
  const scale = 10n ** BigInt(Math.abs(power));
  return power < 0 ? [integer, scale] : [integer * scale, 1n];
}

/** The nearest whole number; a half goes to the even neighbour. */
export function roundRatio(numerator: bigint, denominator: bigint): bigint {
  if (denominator === 0n) throw new VbaError(11);
  if (denominator < 0n) return roundRatio(-numerator, -denominator);
  const magnitude = numerator < 0n ? -numerator : numerator;
  const quotient = magnitude / denominator;
  const twice = (magnitude % denominator) * 2n;
  const up = twice > denominator || (twice === denominator && quotient % 2n === 1n);
  const rounded = up ? quotient + 1n : quotient;
  return numerator < 0n ? -rounded : rounded;
}

/** As `roundRatio`, for a float. */
export function roundEven(number: number): number {
  const below = Math.floor(number);
  const rest = number - below;
  if (rest < 0.5) return below;
  return rest > 0.5 || below % 2 !== 0 ? below + 1 : below;
}
