// Follows cells that are put elsewhere, perhaps on another worksheet. A reference goes along when
// all of its cells do. One that also has others stays as it is, and so does one to the cells
// that were there before: this is how other programs follow cells, too.

import { type CellRectangle, rectangleBetween } from "../cell-address";
import { isWithin } from "../cell-area";
import { quotedSheet } from "../formula-scanner";
import { isSameName } from "../identifiers";
import type { CellPoint } from "../types";
import { pointText } from "../formula-text";
import { rewriteReferences } from "./worksheet-references";

export type CellsMove = {
  sheet: string;
  area: CellRectangle; // before
  toSheet: string;
  rows: number; // down
  columns: number; // to the right
};

/**
 * How many rows and columns the parts of references without "$" reach beyond what is written,
 * since the formula holds for more cells than one.
 */
type Reach = { rows: number; columns: number };

const ownCell: Reach = { rows: 0, columns: 0 };

/** Of the formula of a name, which holds for any cell. */
export const everyCell: Reach = { rows: Infinity, columns: Infinity };

/** The formula stood on `sheet`, and `newSheet` is where it stands afterwards. */
export function followMovedCells(
  formula: string,
  sheet: string,
  move: CellsMove,
  { newSheet = sheet, reach = ownCell }: { newSheet?: string; reach?: Reach } = {},
): string {
  return rewriteReferences(formula, sheet, move.sheet, {
    reference(qualifier, { first, last, colon }) {
      const isMoved = goesAlong(move, reachedArea(first, last ?? first, reach));
      const target = isMoved ? move.toSheet : move.sheet;
      const isWritten = isSameName(target, move.sheet) && (qualifier || newSheet === sheet);
      const before = isSameName(target, newSheet) ? "" : quotedSheet(target);
      const text = (point: CellPoint) => pointText(isMoved ? movedPoint(point, move) : point);
      if (isWritten) return qualifier + text(first) + (last ? colon + text(last) : "");
      return before + text(first) + (last ? `:${text(last)}` : "");
    },
  });
}

/** Whether all cells of an area on the worksheet from which cells are taken are among these. */
export function goesAlong({ area }: CellsMove, { start, end }: CellRectangle): boolean {
  return isWithin(area, start) && isWithin(area, end);
}

export function movedArea({ start, end }: CellRectangle, move: CellsMove): CellRectangle {
  return { start: movedPoint(start, move), end: movedPoint(end, move) };
}

function movedPoint<Point extends { row: number; col: number }>(
  point: Point,
  { rows, columns }: CellsMove,
): Point {
  return { ...point, row: point.row + rows, col: point.col + columns };
}

function reachedArea(one: CellPoint, other: CellPoint, { rows, columns }: Reach): CellRectangle {
  const { start, end } = rectangleBetween(one, other);
  const isLocked = (lock: "lockRow" | "lockColumn") => one[lock] && other[lock];
  return {
    start,
    end: {
      row: end.row + (isLocked("lockRow") ? 0 : rows),
      col: end.col + (isLocked("lockColumn") ? 0 : columns),
    },
  };
}
