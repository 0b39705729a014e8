// How large a record is as JSON and as a structure, so that the limits of a whole
// document can be held by adding up its parts.

import { utf8Length } from "../../core/model/text/text-length";
import { assertModelUnicode } from "../../core/model/text/unicode";

export type Measure = {
  bytes: number; // as compact JSON in UTF-8
  values: number; // every record, list, text, number and the like
  depth: number; // the record itself has depth 0
  isPlainText: boolean; // surely without characters that files can't carry
};

/** Lone surrogates come out of JSON escaped, the two noncharacters as they are. */
const suspicious = /[\uFFFE\uFFFF]|\\ud[89a-f]/;

export function measure(value: unknown): Measure {
  const json = toJson(value);
  const size = {
    bytes: utf8Length(json),
    values: 0,
    depth: 0,
    isPlainText: !suspicious.test(json),
  };
  countValues(value, 0, size);
  return size;
}

function toJson(value: unknown): string {
  try {
    return JSON.stringify(value) ?? "";
  } catch (error) {
    assertModelUnicode(value); // has a sentence for circles and for endless depth
    throw error;
  }
}

function countValues(value: unknown, depth: number, size: { values: number; depth: number }) {
  size.values += 1;
  if (depth > size.depth) size.depth = depth;
  if (typeof value !== "object" || value === null) return;
  // Asked for the keys of a list, the engine makes texts of its places.
  if (Array.isArray(value)) for (const item of value) countValues(item, depth + 1, size);
  else
    for (const key in value) countValues((value as Record<string, unknown>)[key], depth + 1, size);
}
