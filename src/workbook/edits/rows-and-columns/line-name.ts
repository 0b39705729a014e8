// Rows and columns by the names that people read: row numbers and column letters.

import { getColIndex, getColName } from "../../../formula/cell-address";
import type { Axis } from "../../../formula/rewriting/moved-range";

/** Counted from 0. */
export function lineIndex(axis: Axis, line: string): number {
  return axis === "row" ? Number(line) - 1 : getColIndex(line);
}

export function lineName(axis: Axis, index: number): string {
  return axis === "row" ? String(index + 1) : getColName(index);
}
