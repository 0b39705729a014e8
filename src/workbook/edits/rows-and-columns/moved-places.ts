// Where the parts of a worksheet are found after rows or columns were inserted or
// deleted. What was nowhere but in the deleted ones has no place any more.

import { areaText } from "../../../formula/cell-area";
import { type CellRectangle, dataRange } from "../../../formula/cell-address";
import {
  type AxisEdit,
  movedIndex,
  movedRange,
  worksheetLimits,
} from "../../../formula/rewriting/moved-range";
import { lineIndex, lineName } from "./line-name";

export function movedArea(ref: string, edit: AxisEdit): CellRectangle | undefined {
  const { start, end } = dataRange(ref);
  const moved = movedRange(start, end, edit);
  return moved && { start: moved[0], end: moved[1] };
}

export function movedRef(ref: string, edit: AxisEdit): string | undefined {
  const area = movedArea(ref, edit);
  return area && areaText(area);
}

const firstDigit = /[0-9]|$/;

/**
 * Entries by address, by row number or by column letters, under the keys of their new
 * places. An entry that would leave the worksheet is the given failure.
 */
export function movedEntries<Entry>(
  entries: Record<string, Entry>,
  edit: AxisEdit,
  failure: string,
): Record<string, Entry> {
  const { axis } = edit;
  const moved: Record<string, Entry> = {};
  let isMoved = false;
  for (const key in entries) {
    const digits = key.search(firstDigit);
    const letters = key.slice(0, digits);
    const number = key.slice(digits);
    const from = lineIndex(axis, axis === "row" ? number : letters);
    const to = movedIndex(from, edit);
    isMoved ||= to !== from;
    if (to === undefined) continue;
    if (to >= worksheetLimits[axis]) throw new Error(failure);
    const line = lineName(axis, to);
    moved[axis === "row" ? letters + line : line + number] = entries[key]!;
  }
  return isMoved ? moved : entries;
}
