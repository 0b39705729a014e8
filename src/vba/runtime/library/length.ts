// Len and LenB.

import { coerceNumeric } from "../values/conversions";
import { VbaError, vbaFailure } from "../values/failures";
import { text } from "../values/text";
import {
  isVbaErrorValue,
  isVbaNull,
  isVbaNumeric,
  isVbaRecord,
  type VbaValue,
} from "../values/vba-value";

/** In bytes. Decimals are always measured as texts. */
const sizes = new Map<string, number>([
  ["byte", 1],
  ["integer", 2],
  ["long", 4],
  ["longlong", 8],
  ["single", 4],
  ["double", 8],
  ["currency", 8],
  ["date", 8],
]);

const booleanSize = 2;

/** `variant`: the value came out of a Variant or an object; `bytes`: LenB. */
export function vbaLength(
  value: VbaValue,
  { variant = false, bytes = false }: { variant?: boolean; bytes?: boolean } = {},
): VbaValue {
  if (isVbaRecord(value)) {
    const { fileBytes } = value.definition;
    if (fileBytes !== null && !bytes) return fileBytes;
    throw vbaFailure(
      "LenB or variable-layout VBA Type length is not implemented yet; use individual fields.",
    );
  }
  if (isVbaNull(value)) return value;
  const size = typeof value === "boolean" ? booleanSize : sizeOfNumber(value);
  if (!variant && size !== undefined) return size;
  return measured(value).length * (bytes ? 2 : 1);
}

function sizeOfNumber(value: VbaValue): number | undefined {
  return isVbaNumeric(value) ? sizes.get(value.kind) : undefined;
}

function measured(value: VbaValue): string {
  if (typeof value === "number") return text(coerceNumeric("double", value));
  if (typeof value === "object" && (value.tag !== "number" || isVbaErrorValue(value)))
    throw new VbaError(13);
  return text(value);
}
