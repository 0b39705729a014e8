// Numbers as macros write them.

import { VbaError } from "../../../functions/vba-errors";
import { overflow, type VbaDecimal, type VbaNumericValue } from "./numbers";

export function numericText(value: VbaNumericValue): string {
  switch (value.kind) {
    case "decimal":
      return decimalText(value);
    case "currency":
      return currencyText(value.scaled);
    case "longlong":
      return String(value.integer);
    case "single":
      return generalNumericText(value.value, 7);
    case "double":
    case "date":
      return generalNumericText(value.value);
    case "byte":
    case "integer":
    case "long":
      return String(value.value);
    default:
      throw new VbaError(13);
  }
}

export function decimalText({ coefficient, places }: VbaDecimal): string {
  return scaledText(coefficient, places);
}

/** The amount in ten-thousandths, written without the zeros at its end. */
function currencyText(scaled: bigint): string {
  return scaledText(scaled, 4).replace(/\.?0+$/, "");
}

function scaledText(scaled: bigint, places: number): string {
  const sign = scaled < 0n ? "-" : "";
  const digits = String(scaled < 0n ? -scaled : scaled).padStart(places + 1, "0");
  const point = digits.length - places;
  return sign + digits.slice(0, point) + (places > 0 ? `.${digits.slice(point)}` : "");
}

/** A float with 15 significant digits, or with 7 for a Single. */
export function generalNumericText(number: number, precision: 7 | 15 = 15): string {
  if (!Number.isFinite(number)) overflow();
  const sign = number < 0 ? "-" : "";
  const [mantissa = "", power] = Math.abs(number)
    .toExponential(precision - 1)
    .split("e");
  const exponent = Number(power);
  const digits = mantissa.replace(".", "").replace(/0+$/, "") || "0";
  return sign + (exponent < -4 || exponent >= precision ? scientific : plain)(digits, exponent);
}

function scientific(digits: string, exponent: number): string {
  const fraction = digits.length > 1 ? `.${digits.slice(1)}` : "";
  const power = String(Math.abs(exponent)).padStart(2, "0");
  return `${digits[0]}${fraction}E${exponent < 0 ? "-" : "+"}${power}`;
}

function plain(digits: string, exponent: number): string {
  if (exponent < 0) return `0.${"0".repeat(-exponent - 1)}${digits}`;
  const whole = digits.slice(0, exponent + 1).padEnd(exponent + 1, "0");
  const fraction = digits.slice(exponent + 1);
  return fraction ? `${whole}.${fraction}` : whole;
}
