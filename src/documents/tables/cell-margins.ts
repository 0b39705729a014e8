// The space between a cell's edge and its text: the cell's own, else the table's,
// else the default, side by side.

import type { CellAttributes, CellMargins, TableAttributes } from "../model/rich-document";

export const sides = ["top", "right", "bottom", "left"] as const;

const defaultMargins = { top: 0, right: 0.5, bottom: 0, left: 0.5 }; // points

export const largestMargin = 720; // points

/** Lengths from other units and programs miss a step by a rounding error at most. */
export function isWhole(value: number): boolean {
  return Math.abs(value - Math.round(value)) < 0.000_000_1;
}

export function validateDocumentCellMargins(value: unknown): void {
  if (value == null) return;
  const isMargins =
    typeof value === "object" &&
    !Array.isArray(value) &&
    Object.keys(value).every((key) => (sides as readonly string[]).includes(key));
  if (!isMargins) throw new Error("Invalid table cell margins.");
  if (!Object.values(value).every(isMargin))
    throw new Error("Use cell margins from zero to 720 points in twentieth-point increments.");
}

function isMargin(value: unknown): boolean {
  return typeof value === "number" && value >= 0 && value <= largestMargin && isWhole(value * 20);
}

/** The effective margins of a cell, in points. */
export function documentCellMargins(
  tableAttrs: TableAttributes = {},
  cellAttrs: CellAttributes = {},
): Required<CellMargins> {
  validateDocumentCellMargins(tableAttrs.wordTableMargins);
  validateDocumentCellMargins(cellAttrs.wordCellMargins);
  return { ...defaultMargins, ...tableAttrs.wordTableMargins, ...cellAttrs.wordCellMargins };
}

/** As in "padding-top:0pt;padding-right:0.5pt;…". */
export function documentCellPaddingCss(
  tableAttrs?: TableAttributes,
  cellAttrs?: CellAttributes,
): string {
  const margins = documentCellMargins(tableAttrs, cellAttrs);
  return sides.map((side) => `padding-${side}:${margins[side]}pt;`).join("");
}
