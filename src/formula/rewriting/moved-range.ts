// Where cells go when rows or columns are inserted or deleted beside them.

import { gridColumns, gridRows } from "../../core/model/cell-address";
import type { CellPosition } from "../cell-address";

export type Axis = "row" | "column";

/** How many rows and columns a worksheet has. */
export const worksheetLimits: Readonly<Record<Axis, number>> = {
  row: gridRows,
  column: gridColumns,
};

export type AxisChange = {
  kind: "insert" | "delete";
  at: number; // the first new or deleted row or column, from 0
  count: number;
};

/** Changes along one axis. Each counts from what the ones before it left. */
export type AxisEdit = { axis: Axis; changes: readonly AxisChange[] };

/** Nothing for a row or column that goes. The place may lie beyond the grid. */
export function movedIndex(index: number, { changes }: AxisEdit): number | undefined {
  let moved = index;
  for (const { kind, at, count } of changes) {
    if (moved < at) continue;
    if (kind === "insert") moved += count;
    else if (moved >= at + count) moved -= count;
    else return undefined;
  }
  return moved;
}

/**
 * The first and last row or column of what spanned these. A span grows and shrinks with
 * what is inserted and deleted inside it; nothing is left when all of it goes.
 */
export function movedSpan(
  first: number,
  last: number,
  { axis, changes }: AxisEdit,
): [first: number, last: number] | undefined {
  for (const { kind, at, count } of changes) {
    const end = at + count;
    if (kind === "insert") {
      if (first >= at) first += count;
      if (last >= at) last += count;
    } else {
      if (first >= at && last < end) return undefined;
      if (first >= at) first = Math.max(first - count, at);
      if (last >= at) last = Math.max(last - count, at - 1);
    }
  }
  if (last >= worksheetLimits[axis])
    throw new Error("The operation would move referenced cells outside worksheet limits.");
  return [first, last];
}

/** The ends of a range in their order, whichever comes first. */
export function movedRange<Point extends CellPosition>(
  one: Point,
  other: Point,
  edit: AxisEdit,
): [Point, Point] | undefined {
  const side = edit.axis === "row" ? "row" : "col";
  const isReversed = one[side] > other[side];
  const span = isReversed
    ? movedSpan(other[side], one[side], edit)?.reverse()
    : movedSpan(one[side], other[side], edit);
  return (
    span && [
      { ...one, [side]: span[0] },
      { ...other, [side]: span[1] },
    ]
  );
}
