// How the objects of a document read what macros give them: stricter than the language,
// which would take "yes" for neither a number nor a Boolean, but 1.5 for a position.

import { VbaError } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";

export function wholeNumber(value: VbaValue): number {
  if (typeof value !== "number" || !Number.isInteger(value)) throw new VbaError(13);
  return value;
}

export function choice(value: VbaValue): boolean {
  if (typeof value === "boolean") return value;
  if (value !== 0 && value !== -1) throw new VbaError(13);
  return value === -1;
}

export function textOf(value: VbaValue): string {
  switch (typeof value) {
    case "undefined":
      return "";
    case "string":
      return value;
    case "number":
      return String(value);
    case "boolean":
      return value ? "True" : "False";
    default:
      throw new VbaError(13);
  }
}
