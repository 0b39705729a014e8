// Len and LenB.

import { byteSizes } from "../../language/record-definition";
import { VbaError, vbaFailure } from "../values/failures";
import { text } from "../values/text";
import {
  isVbaErrorValue,
  isVbaNull,
  isVbaNumeric,
  isVbaRecord,
  type VbaValue,
} from "../values/vba-value";

/** `variant`: the value came out of a Variant or an object; `bytes`: LenB. */
export function vbaLength(
  value: VbaValue,
  { variant = false, bytes = false }: { variant?: boolean; bytes?: boolean } = {},
): VbaValue {
  if (isVbaRecord(value)) {
    const { fileBytes } = value.definition;
    // A record has a length only where its definition gives a fixed one. A null `fileBytes`, or
    // LenB on any record, goes on to the failure below.
    if (fileBytes !== null && !bytes) return fileBytes;
    throw vbaFailure(
      "LenB or variable-layout VBA Type length is not implemented yet; use individual fields.",
    );
  }
  if (isVbaNull(value)) return value;
  const size = byteSizes.get(isVbaNumeric(value) ? value.kind : typeof value);
  // The size of a typed value is the same for Len and LenB, since `bytes` only doubles the length
  // of a text.
  if (!variant && size !== undefined) return size;
  return measured(value).length * (bytes ? 2 : 1);
}

function measured(value: VbaValue): string {
  // Error 13 is Type mismatch. Numbers are the only tagged values measured by their text, and
  // error values are refused too.
  if (typeof value === "object" && (value.tag !== "number" || isVbaErrorValue(value)))
    throw new VbaError(13);
  return text(value);
}
