// The values that CVErr makes. They stand for the errors of worksheet cells, whose
// codes are those of `formula/values`.

import { VbaError } from "../../../functions/vba-errors";
import { coerceNumeric } from "./conversions";
import { isVbaErrorValue, type VbaValue } from "./vba-value";

export type VbaErrorValue = { readonly tag: "error"; readonly code: number };

const largestCode = 65_535;

export function vbaCVErr(value: VbaValue): VbaErrorValue {
  if (isVbaErrorValue(value)) return value;
  const code = coerceNumeric("long", value).value;
  if (code < 0 || code > largestCode) throw new VbaError(5);
  return { tag: "error", code };
}

export function vbaErrorText({ code }: VbaErrorValue): string {
  return `Error ${code}`;
}
