// Column widths of tables in whole twips (1/1440 inch).

import type { TableAttributes, TableNode } from "../model/rich-document";
import { documentTableColumnCount, mostColumns } from "./grid-layout";
import { sum, validateDocumentTableFormat, widestTable } from "./table-format";

/** One width for each column, or nothing when the table has no grid. */
export function documentTableColumnWidths(table: TableNode): number[] | undefined {
  const grid = table.attrs?.wordTableGrid;
  if (grid == null) return undefined;
  validateDocumentTableFormat(table.attrs!);
  const columns = documentTableColumnCount(table);
  if (grid.length === columns) return [...grid];

  // Columns were added or taken since the grid was drawn: its whole width stays.
  const total = sum(grid);
  const share = Math.floor(total / columns);
  if (share < 1) throw new Error("The table grid is too narrow for its columns.");
  return Array.from({ length: columns }, (_, i) => share + (i < total % columns ? 1 : 0));
}

export function documentTableColumnPercentages(table: TableNode): number[] | undefined {
  const widths = documentTableColumnWidths(table);
  const total = sum(widths ?? []);
  return widths?.map((width) => (width / total) * 100);
}

/** The widths in a text as wide as given. Without a grid all columns are equal. */
export function documentTableWidthsWithin(table: TableNode, availableTwips: number): number[] {
  const proportions =
    documentTableColumnWidths(table) ?? new Array<number>(documentTableColumnCount(table)).fill(1);
  const total = documentTableWidth(table.attrs?.wordTableWidth, sum(proportions), availableTwips);
  return documentTableGridFromProportions(proportions, total);
}

/** How wide a table stands whose grid is as wide as given. */
export function documentTableWidth(
  width: TableAttributes["wordTableWidth"],
  grid: number,
  availableTwips: number,
): number {
  const { kind, value } = width ?? { kind: "percent", value: 100 };
  switch (kind) {
    case "points":
      return Math.round(value * 20);
    case "auto":
      return grid;
    case "percent":
      return Math.round((availableTwips * value) / 100);
  }
}

/** Whole widths that stand to one another as the proportions do, and add up to the total. */
export function documentTableGridFromProportions(
  proportions: readonly number[],
  total: number,
): number[] {
  if (!areProportions(proportions) || !isTotal(total, proportions.length))
    throw new Error("Use positive column proportions and a bounded table width.");

  const whole = sum(proportions);
  const ideals = proportions.map((proportion) => (proportion / whole) * total);
  const widths = ideals.map((ideal) => Math.max(1, Math.floor(ideal)));
  while (sum(widths) < total) widths[mostMissing(ideals, widths)] += 1;
  while (sum(widths) > total) widths[widestBeyond(ideals, widths)] -= 1;
  return widths;
}

function areProportions(proportions: unknown): boolean {
  return (
    Array.isArray(proportions) &&
    proportions.length >= 1 &&
    proportions.length <= mostColumns &&
    proportions.every((value) => typeof value === "number" && value > 0 && value <= 1_000_000)
  );
}

function isTotal(total: number, columns: number): boolean {
  return Number.isInteger(total) && total >= columns && total <= widestTable;
}

function mostMissing(ideals: number[], widths: number[]): number {
  return indexOfLargest(ideals.map((ideal, i) => ideal - widths[i]));
}

/** A column of one twip can't become narrower. */
function widestBeyond(ideals: number[], widths: number[]): number {
  return indexOfLargest(widths.map((width, i) => (width > 1 ? width - ideals[i] : -Infinity)));
}

function indexOfLargest(values: number[]): number {
  return values.indexOf(Math.max(...values));
}
