// Measures a model as the JSON that drafts and files will keep, without writing it,
// and refuses on the way what they would lose: broken Unicode, numbers that are not
// finite, and records too many or too deep.

import { knownEntryNames } from "../../core/model/entry-names";
import { assertModelUnicode, deepest, mostValues } from "../../core/model/unicode";
import { jsonLength } from "../../core/model/text-length";

export type ModelSize = {
  bytes: number; // of the compact JSON text in UTF-8
  values: number; // records, lists, texts, numbers and so on
};

/** A workbook's cells, rules and so on lie this deep: below model, worksheets and worksheet. */
const partDepth = 3;

/** The sizes of a worksheet's parts are remembered in `known`, and taken from there. */
export function modelSize(model: unknown, known: WeakMap<object, ModelSize>): ModelSize {
  let bytes = 0;
  let values = 0;

  function measure(value: unknown, depth: number) {
    values += 1;
    if (values > mostValues || depth > deepest) assertModelUnicode(model);
    if (typeof value === "string") bytes += jsonLength(value);
    else if (typeof value === "number") bytes += numberLength(value);
    else if (typeof value !== "object" || value === null)
      bytes += value === false ? 5 : 4; // true, null, and undefined in a list
    else if (depth === partDepth) measurePart(value, depth);
    else measureMembers(value, depth);
  }

  function measurePart(part: object, depth: number) {
    const before = { bytes, values };
    const size = known.get(part);
    if (size) {
      bytes += size.bytes;
      values += size.values;
    } else {
      measureMembers(part, depth);
      known.set(part, { bytes: bytes - before.bytes, values: values - before.values });
    }
  }

  function measureMembers(record: object, depth: number) {
    let members = 0;
    if (Array.isArray(record)) {
      for (const entry of record) measure(entry, depth + 1);
      members = record.length;
    } else {
      const measureMember = (name: string) => {
        const value = (record as Record<string, unknown>)[name];
        if (value === undefined) return;
        bytes += jsonLength(name) + 1;
        measure(value, depth + 1);
        members += 1;
      };
      const known = depth === partDepth ? knownEntryNames(record) : undefined;
      if (known) known.forEach(measureMember);
      else for (const name in record) measureMember(name);
    }
    bytes += 2 + Math.max(0, members - 1); // brackets and commas
  }

  measure(model, 0);
  if (values > mostValues) assertModelUnicode(model);
  return { bytes, values };
}

function numberLength(value: number): number {
  if (!Number.isFinite(value)) throw new Error("Invalid cell value.");
  return String(value).length;
}
