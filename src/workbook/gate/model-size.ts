// Measures a model as the JSON that drafts and files will keep, without writing it,
// and refuses on the way what they would lose: broken Unicode, numbers that are not
// finite, and records too many or too deep.

import { assertModelUnicode, deepest, mostValues } from "../../core/model/unicode";
import { jsonLength } from "./text-length";

export type ModelSize = {
  bytes: number; // of the compact JSON text in UTF-8
  values: number; // records, lists, texts, numbers and so on
};

/** `known` holds sizes of records inside, which are then not measured again. */
export function modelSize(
  model: unknown,
  known?: WeakMap<object, ModelSize>,
  outerDepth = 0,
): ModelSize {
  let bytes = 0;
  let values = 0;

  function measure(value: unknown, depth: number) {
    values += 1;
    if (values > mostValues || depth > deepest) assertModelUnicode(model);
    if (typeof value === "string") bytes += jsonLength(value);
    else if (typeof value === "number") bytes += numberLength(value);
    else if (typeof value === "object" && value !== null) measureRecord(value, depth);
    else bytes += value === false ? 5 : 4; // true, null, and undefined in a list
  }

  function measureRecord(record: object, depth: number) {
    const before = known?.get(record);
    if (before) {
      bytes += before.bytes;
      values += before.values - 1;
      return;
    }
    let members = 0;
    if (Array.isArray(record)) {
      for (const entry of record) measure(entry, depth + 1);
      members = record.length;
    } else {
      for (const name in record) {
        const value = (record as Record<string, unknown>)[name];
        if (value === undefined) continue;
        bytes += jsonLength(name) + 1;
        measure(value, depth + 1);
        members += 1;
      }
    }
    bytes += 2 + Math.max(0, members - 1); // brackets and commas
  }

  measure(model, outerDepth);
  return { bytes, values };
}

function numberLength(value: number): number {
  if (!Number.isFinite(value)) throw new Error("Invalid cell value.");
  return String(value).length;
}
