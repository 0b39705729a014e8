// Where cells go when rows or columns are inserted or deleted beside them.

import { gridColumns, gridRows } from "../core/model/cell-address";
import type { CellPosition } from "./cell-address";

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
 * A range grows and shrinks with what is inserted and deleted inside it; nothing is left
 * when all of it goes. Its ends keep their order, whichever comes first.
 */
export function movedRange<Point extends CellPosition>(
  one: Point,
  other: Point,
  { axis, changes }: AxisEdit,
): [Point, Point] | undefined {
  const side = axis === "row" ? "row" : "col";
  let low = Math.min(one[side], other[side]);
  let high = Math.max(one[side], other[side]);
  for (const { kind, at, count } of changes) {
    const end = at + count;
    if (kind === "insert") {
      if (low >= at) low += count;
      if (high >= at) high += count;
    } else {
      if (low >= at && high < end) return undefined;
      if (low >= at) low = Math.max(low - count, at);
      if (high >= at) high = Math.max(high - count, at - 1);
    }
  }
  if (high >= worksheetLimits[axis])
    throw new Error("The operation would move referenced cells outside worksheet limits.");
  const isReversed = one[side] > other[side];
  return [
    { ...one, [side]: isReversed ? high : low },
    { ...other, [side]: isReversed ? low : high },
  ];
}

/** The same for a single change. */
export function translatedRange<Point extends CellPosition>(
  one: Point,
  other: Point,
  axis: Axis,
  at: number,
  count: number,
  kind: AxisChange["kind"],
): [Point, Point] | undefined {
  return movedRange(one, other, { axis, changes: [{ kind, at, count }] });
}
