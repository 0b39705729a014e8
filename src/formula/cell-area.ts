// Rectangles of cells: their size, their text, and what lies in them.

import { cellName, type CellPosition, type CellRectangle } from "./cell-address";

export function isWithin({ start, end }: CellRectangle, { row, col }: CellPosition): boolean {
  return row >= start.row && row <= end.row && col >= start.col && col <= end.col;
}

/** Always with both corners, also for a single cell. */
export function areaText({ start, end }: CellRectangle): string {
  return `${cellName(start.row, start.col)}:${cellName(end.row, end.col)}`;
}

export function rangesOverlap(one: CellRectangle, other: CellRectangle): boolean {
  return (
    one.start.row <= other.end.row &&
    other.start.row <= one.end.row &&
    one.start.col <= other.end.col &&
    other.start.col <= one.end.col
  );
}

export function rangeSize({ start, end }: CellRectangle): { rows: number; columns: number } {
  return { rows: end.row - start.row + 1, columns: end.col - start.col + 1 };
}

export function rangeCells(range: CellRectangle): number {
  const { rows, columns } = rangeSize(range);
  return rows * columns;
}
