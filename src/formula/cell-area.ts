// Rectangles of cells: their size, their text, and the cells in them.

import { cellName, type CellPosition, type CellRectangle, getColName } from "./cell-address";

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

export function isSameSize(one: CellRectangle, other: CellRectangle): boolean {
  const { rows, columns } = rangeSize(one);
  const size = rangeSize(other);
  return size.rows === rows && size.columns === columns;
}

export function rangeCells(range: CellRectangle): number {
  const { rows, columns } = rangeSize(range);
  return rows * columns;
}

/** What reading each cell gives, row by row. */
export function eachCell<Result>(
  { start, end }: CellRectangle,
  read: (address: string) => Result,
): Result[] {
  const columns = columnNames(start.col, end.col);
  const results: Result[] = [];
  for (let { row } = start; row <= end.row; row++)
    for (const column of columns) results.push(read(column + (row + 1)));
  return results;
}

/** The cells in the same order, for those who may not want all of them. */
export function* addresses({ start, end }: CellRectangle): Generator<string> {
  const columns = columnNames(start.col, end.col);
  for (let { row } = start; row <= end.row; row++)
    for (const column of columns) yield column + (row + 1);
}

export function columnNames(first: number, last: number): string[] {
  const names: string[] = [];
  for (let col = first; col <= last; col++) names.push(getColName(col));
  return names;
}
