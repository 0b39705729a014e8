// Measures a model as the JSON that drafts and files will keep, without writing it,
// and refuses on the way what they would lose: broken Unicode, numbers that are not
// finite, and records too many or too deep.

import { longestOpenJson, longestPlainJson, withKindsOnce } from "../../core/model/cell-kinds";
import { knownEntryNames, knownEntryValues } from "../../core/model/entry-names";
import type { Steps } from "../../core/model/steps";
import { jsonLength } from "../../core/model/text/text-length";
import { assertModelUnicode, deepest, mostValues } from "../../core/model/text/unicode";
import type { WorkbookModel } from "../model/workbook-model";

export type ModelSize = {
  bytes: number; // of the compact JSON text in UTF-8
  values: number; // records, lists, texts, numbers and so on
};

/** A workbook's cells, rules and so on lie this deep: below model, worksheets and worksheet. */
const partDepth = 3;

/** The sizes of a worksheet's parts are remembered in `known`, and taken from there. */
export function* sizeSteps(
  model: WorkbookModel,
  known: WeakMap<object, ModelSize>,
): Steps<ModelSize> {
  const size = yield* plainSize(model, known);
  const isKeptPlain = size.bytes <= longestPlainJson || size.bytes > longestOpenJson;
  return isKeptPlain ? size : yield* plainSize(withKindsOnce(model), known);
}

function* plainSize(model: WorkbookModel, known: WeakMap<object, ModelSize>): Steps<ModelSize> {
  for (const { cells } of model.sheets) {
    new Measurement(model, known).add(cells, partDepth);
    yield;
  }
  const whole = new Measurement(model, known);
  whole.add(model, 0);
  if (whole.values > mostValues) assertModelUnicode(model);
  return { bytes: whole.bytes, values: whole.values };
}

class Measurement implements ModelSize {
  bytes = 0;
  values = 0;

  constructor(
    private readonly model: WorkbookModel,
    private readonly known: WeakMap<object, ModelSize>,
  ) {}

  add(value: unknown, depth: number): void {
    this.values += 1;
    if (this.values > mostValues || depth > deepest) assertModelUnicode(this.model);
    if (typeof value === "string") this.bytes += jsonLength(value);
    else if (typeof value === "number") this.bytes += numberLength(value);
    else if (typeof value !== "object" || value === null)
      this.bytes += value === false ? 5 : 4; // true, null, and undefined in a list
    else if (depth === partDepth) this.#addPart(value, depth);
    else this.#addMembers(value, depth);
  }

  #addPart(part: object, depth: number) {
    const before = { bytes: this.bytes, values: this.values };
    const size = this.known.get(part);
    if (size) {
      this.bytes += size.bytes;
      this.values += size.values;
    } else {
      this.#addMembers(part, depth);
      const bytes = this.bytes - before.bytes;
      this.known.set(part, { bytes, values: this.values - before.values });
    }
  }

  #addMembers(record: object, depth: number) {
    let members = 0;
    if (Array.isArray(record)) {
      for (const entry of record) this.add(entry, depth + 1);
      members = record.length;
    } else {
      const entries = record as Record<string, unknown>;
      const names = depth === partDepth ? knownEntryNames(record) : undefined;
      if (names) {
        const values = knownEntryValues(entries);
        for (let place = 0; place < names.length; place++) {
          const name = names[place]!;
          members += this.#addMember(name, values ? values[place] : entries[name], depth);
        }
      } else for (const name in record) members += this.#addMember(name, entries[name], depth);
    }
    this.bytes += 2 + Math.max(0, members - 1); // brackets and commas
  }

  /** Gives the number of members that JSON writes: none for what is undefined. */
  #addMember(name: string, value: unknown, depth: number): 0 | 1 {
    if (value === undefined) return 0;
    this.bytes += jsonLength(name) + 1;
    this.add(value, depth + 1);
    return 1;
  }
}

function numberLength(value: number): number {
  if (!Number.isFinite(value)) throw new Error("Invalid cell value.");
  return String(value).length;
}
