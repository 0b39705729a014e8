// The cells of a rule, and whether two rules meet.

import { type CellRectangle, dataRange, parseCellRef } from "../../formula/cell-address";
import { isRecord } from "../model/checks";

/** The range of a rule that nobody has checked yet. */
export function ruleRange(rule: unknown): CellRectangle {
  const ref = isRecord(rule) ? rule.ref : undefined;
  return dataRange(typeof ref === "string" ? ref : "");
}

/** An address that does not parse lies in no range. */
export function inDataRange(ref: string, address: string): boolean {
  const { start, end } = dataRange(ref);
  const cell = parseCellRef(address);
  return (
    !!cell &&
    cell.row >= start.row &&
    cell.row <= end.row &&
    cell.col >= start.col &&
    cell.col <= end.col
  );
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
