// Which rows of a worksheet its filter shows. Rows count from 0. The caller reads
// the cells: a computed value for a formula, the empty text for an empty cell.

import { cellName, dataRange } from "../../formula/cell-address";
import type { WorksheetModel } from "../model/workbook-model";
import { matchesComparison } from "./comparison";

export type CellReader = (address: string) => unknown;

export const mostFilteredRows = 100_000; // data rows in one workbook

/** Rows outside the filter's range always pass, and so does its heading row. */
export function rowPassesFilter(
  { autoFilter }: Pick<WorksheetModel, "autoFilter">,
  row: number,
  read: CellReader,
): boolean {
  if (!autoFilter) return true;
  const { start, end } = dataRange(autoFilter.ref);
  if (row <= start.row || row > end.row) return true;
  return passesColumns(autoFilter.columns, row, read);
}

/** The rows that the filter hides. */
export function filteredRows(
  { autoFilter }: Pick<WorksheetModel, "autoFilter">,
  read: CellReader,
): Set<number> {
  const hidden = new Set<number>();
  if (!autoFilter || autoFilter.columns.length === 0) return hidden;
  const { start, end } = dataRange(autoFilter.ref);
  if (end.row - start.row > mostFilteredRows)
    throw new Error("Filter up to 100,000 data rows per workbook.");
  for (let row = start.row + 1; row <= end.row; row++)
    if (!passesColumns(autoFilter.columns, row, read)) hidden.add(row);
  return hidden;
}

function passesColumns(
  columns: NonNullable<WorksheetModel["autoFilter"]>["columns"],
  row: number,
  read: CellReader,
): boolean {
  return columns.every(({ column, operator, values }) =>
    matchesComparison(read(cellName(row, column)), operator, values),
  );
}
