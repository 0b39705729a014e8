// Which cells of an area INDEX means. The function itself, references made with
// INDEX and the arguments of other functions all choose alike.

import type { FormulaValue } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber } from "../../formula/values/worksheet-values";

type IndexSelection = {
  row: number; // counted from 1; 0 stands for every row
  col: number; // counted from 1; 0 stands for every column
  contains: (position: number) => boolean; // of cells counted from 0, row by row
};

/** `hasColumn` tells whether a column was written at all; without it one index serves a row or a column. */
export function indexReferenceSelection(
  height: number,
  width: number,
  rowValue: FormulaValue | undefined,
  columnValue: FormulaValue | undefined,
  hasColumn: boolean,
): IndexSelection {
  let row = ordinal(rowValue);
  let col = hasColumn ? ordinal(columnValue) : 1;
  if (row < 0 || col < 0) failWith("#VALUE!");
  if (!hasColumn && height > 1 && width > 1) failWith("#REF!");
  if (!hasColumn && height === 1) [row, col] = [1, row];
  if (row > height || col > width) failWith("#REF!");
  return {
    row,
    col,
    contains: (position) =>
      (row === 0 || Math.floor(position / width) === row - 1) &&
      (col === 0 || position % width === col - 1),
  };
}

function ordinal(value: FormulaValue | undefined): number {
  const number = plainNumber(value);
  if (!Number.isFinite(number)) failWith("#VALUE!");
  return Math.trunc(number);
}
