// Which cells of an area INDEX means. The function itself and references made with INDEX
// choose alike.

import type { CellRectangle } from "../../formula/cell-address";
import { rangeSize } from "../../formula/cell-area";
import type { FormulaValue } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber } from "../../formula/values/worksheet-values";

/**
 * Indexes are counted from 1, and 0 stands for all. Without a second one, the first serves a
 * row or a column.
 */
export function indexedPart(
  area: CellRectangle,
  first: FormulaValue,
  second: FormulaValue | undefined,
): CellRectangle {
  const { start, end } = area;
  const { rows, columns } = rangeSize(area);
  let row = ordinal(first);
  let col = second === undefined ? 1 : ordinal(second);
  if (row < 0 || col < 0) failWith("#VALUE!");
  if (second === undefined && rows > 1 && columns > 1) failWith("#REF!");
  if (second === undefined && rows === 1) [row, col] = [1, row];
  if (row > rows || col > columns) failWith("#REF!");
  const corner = { row: start.row + row - 1, col: start.col + col - 1 };
  return {
    start: { row: row ? corner.row : start.row, col: col ? corner.col : start.col },
    end: { row: row ? corner.row : end.row, col: col ? corner.col : end.col },
  };
}

function ordinal(value: FormulaValue): number {
  const number = plainNumber(value);
  if (!Number.isFinite(number)) failWith("#VALUE!");
  return Math.trunc(number);
}
