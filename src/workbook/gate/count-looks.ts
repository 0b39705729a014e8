// Counts how many different looks the cells of a workbook have: a file holds only so many.

import { entryNames, knownEntryValues } from "../../core/model/entry-names";
import type { CellFormat, WorkbookModel, WorksheetModel } from "../model/workbook-model";

/** With that of cells without a format. */
export const mostLooks = 4_000;

/** Two formats look alike when they have the same fields, in whatever order. */
export function lookKey(format: CellFormat): string {
  return JSON.stringify(
    Object.entries(format)
      .filter(([, value]) => value !== undefined)
      .sort(([one], [other]) => (one < other ? -1 : 1)),
  );
}

export function failOverLooks(): never {
  throw new Error("Workbook has too many distinct styles.");
}

/**
 * Refuses an edit that adds looks beyond the limit. A workbook that has too many already can
 * still be changed, and lose some.
 */
export function checkLooks(before: WorkbookModel, after: WorkbookModel): void {
  if (before.sheets.every(({ cells }, at) => cells === after.sheets[at]?.cells)) return;
  const looks = countLooks(after);
  if (looks > mostLooks && looks > countLooks(before)) failOverLooks();
}

function countLooks({ sheets }: WorkbookModel): number {
  const looks = new Set([lookKey({})]);
  for (const { cells } of sheets) for (const look of looksIn(cells)) looks.add(look);
  return looks.size;
}

/** By the cells, which never change in place. */
const known = new WeakMap<WorksheetModel["cells"], ReadonlySet<string>>();

function looksIn(cells: WorksheetModel["cells"]): ReadonlySet<string> {
  let looks = known.get(cells);
  if (!looks) {
    const records = knownEntryValues(cells) ?? entryNames(cells).map((address) => cells[address]!);
    // Most cells that look alike share their format.
    const formats = new Set(records.flatMap(({ format }) => format ?? []));
    looks = new Set([...formats].map(lookKey));
    known.set(cells, looks);
  }
  return looks;
}
