// The rows or columns of a range, each of which a fill continues by itself.

import { type CellPosition, type CellRectangle } from "../../formula/cell-address";

export type Orientation = "columns" | "rows";

/** Columns from top to bottom, or rows from left to right. */
export function rangeLanes(
  { start, end }: CellRectangle,
  orientation: Orientation,
): CellPosition[][] {
  const rows = numbersBetween(start.row, end.row);
  const columns = numbersBetween(start.col, end.col);
  return orientation === "columns"
    ? columns.map((col) => rows.map((row) => ({ row, col })))
    : rows.map((row) => columns.map((col) => ({ row, col })));
}

function numbersBetween(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, at) => first + at);
}
