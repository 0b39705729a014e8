// Numbers as Str, Hex and Oct write them.

import { coerceNumeric } from "../values/conversions";
import { dateText, isDate } from "../values/dates";
import { vbaErrorText } from "../values/error-values";
import { numericText } from "../values/number-text";
import { numericRatio } from "../values/ratios";
import { isVbaErrorValue, isVbaNull, isVbaNumeric, type VbaValue } from "../values/vba-value";

/** A blank stands where a negative number has its sign. */
export function vbaStr(value: VbaValue): VbaValue {
  if (isVbaNull(value)) return value;
  if (isVbaErrorValue(value)) return vbaErrorText(value);
  if (isDate(value)) return dateText(value);
  const number = isVbaNumeric(value) ? value : coerceNumeric("double", value);
  const written = numericText(number).replace(/^(-?)0\./, "$1.");
  return written.startsWith("-") ? written : ` ${written}`;
}

/** The bits of a whole number, in base 16 or 8. */
export function vbaRadix(value: VbaValue, base: 8 | 16): VbaValue {
  if (isVbaNull(value)) return value;
  const isKept = isVbaNumeric(value) && (value.kind === "integer" || value.kind === "longlong");
  const number = isKept ? value : coerceNumeric("long", value);
  const width = { integer: 16, longlong: 64, long: 32 }[number.kind as "long"];
  const [integer] = numericRatio(number);
  return BigInt.asUintN(width, integer).toString(base).toUpperCase();
}
