// Values as texts and as conditions, the way assignments, operators and most functions
// read them.

import { VbaError } from "../../../functions/vba-errors";
import { numericNumber } from "./conversions";
import { dateText, isDate } from "./dates";
import { vbaFailure } from "./failures";
import { generalNumericText, numericText } from "./number-text";
import { isVbaNull, isVbaNumeric, type VbaValue } from "./vba-value";

export function text(value: VbaValue): string {
  if (typeof value === "string") return value;
  if (value === undefined) return "";
  if (typeof value === "boolean") return value ? "True" : "False";
  if (typeof value === "number") return generalNumericText(value);
  if (isDate(value)) return dateText(value);
  if (isVbaNumeric(value)) return numericText(value);
  if (isVbaNull(value)) throw new VbaError(94);
  throw vbaFailure("Type mismatch: text is required.");
}

/** Null is false; of texts only True and False count, or a number. */
export function truth(value: VbaValue): boolean {
  if (typeof value === "boolean") return value;
  if (isVbaNull(value)) return false;
  if (typeof value === "string" && /^(true|false)$/i.test(value)) return value.length === 4;
  return numericNumber(value) !== 0;
}
