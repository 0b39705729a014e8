// Rectangles of cells: how macros make them, and how they go through them.

import { lastGridColumn, lastGridRow } from "../../../core/model/cell-address";
import {
  cellName,
  type CellPosition,
  type CellRectangle,
  parseCellRef,
} from "../../../formula/cell-address";
import { addresses } from "../../../formula/cell-area";
import { pointText } from "../../../formula/formula-text";
import type { CellPoint } from "../../../formula/types";
import { vbaFailure, vbaLimitError } from "../../runtime/values/failures";
import { excelObject, type RangeObject } from "./excel-object";
import type { WorkbookRun } from "./workbook-run";

const mostCells = 20_000;

/** A position from 0, or an address in which "$" counts for nothing. */
type Corner = string | { row: number; col: number };

/** The cells between two corners, whichever they are. It is what every address becomes. */
export function makeRange(
  run: WorkbookRun,
  sheet: number,
  one: Corner,
  other: Corner = one,
): RangeObject {
  const corners = [position(one), position(other)] as const;
  if (!run.sheet(sheet) || !corners.every(isCell)) throw vbaFailure("Invalid worksheet range.");
  const [{ row, col }, end] = corners;
  const range = rangeObject(sheet, {
    start: { row: Math.min(row, end.row), col: Math.min(col, end.col) },
    end: { row: Math.max(row, end.row), col: Math.max(col, end.col) },
  });
  assertCellCount(range);
  return range;
}

function position(corner: Corner): { row: number; col: number } {
  if (typeof corner !== "string") return corner;
  return parseCellRef(corner.replaceAll("$", "")) ?? { row: NaN, col: NaN };
}

function isCell({ row, col }: { row: number; col: number }): boolean {
  const isPlace = (place: number, last: number) =>
    Number.isInteger(place) && place >= 0 && place <= last;
  return isPlace(row, lastGridRow) && isPlace(col, lastGridColumn);
}

/** Of any size: whole rows and columns are counted once their cells are visited. */
export function rangeObject(sheet: number, { start, end }: CellRectangle): RangeObject {
  const { row, col } = start;
  return excelObject("range", { sheet, row, col, lastRow: end.row, lastCol: end.col });
}

export function rectangle({ row, col, lastRow, lastCol }: RangeObject): CellRectangle {
  return { start: { row, col }, end: { row: lastRow, col: lastCol } };
}

export const rowCount = ({ row, lastRow }: RangeObject) => lastRow - row + 1;
export const columnCount = ({ col, lastCol }: RangeObject) => lastCol - col + 1;
export const cellCount = (range: RangeObject) => rowCount(range) * columnCount(range);

export function isSameRange(one: RangeObject, other: RangeObject): boolean {
  return (
    one.sheet === other.sheet &&
    one.row === other.row &&
    one.col === other.col &&
    one.lastRow === other.lastRow &&
    one.lastCol === other.lastCol
  );
}

/** The address of its first cell. */
export const firstCell = ({ row, col }: RangeObject) => cellName(row, col);

/** As `$A$1:$B$2`. */
export function absoluteAddress({ row, col, lastRow, lastCol }: RangeObject): string {
  const first = pointText(lockedPoint({ row, col }));
  const last = pointText(lockedPoint({ row: lastRow, col: lastCol }));
  return first === last ? first : `${first}:${last}`;
}

export function lockedPoint({ row, col }: CellPosition): CellPoint {
  return { row, col, lockRow: true, lockColumn: true };
}

/** Each address, row by row. Every cell costs one unit. */
export function* visitedCells(run: WorkbookRun, range: RangeObject): Generator<string> {
  assertCellCount(range);
  for (const address of addresses(rectangle(range))) {
    run.tick();
    yield address;
  }
}

function assertCellCount(range: RangeObject): void {
  if (cellCount(range) > mostCells)
    throw vbaLimitError("A macro can address up to 20,000 cells at once.");
}
