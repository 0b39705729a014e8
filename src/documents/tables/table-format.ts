// The format of a table besides its cells: width, borders, sizing, column grid.

import type { TableAttributes, TableWidth } from "../model/rich-document";
import { isWhole, validateDocumentCellMargins } from "./cell-margins";
import { mostColumns } from "./grid-layout";

export const widestTable = 28_800; // twips: 20 inches
const borderModes = ["none", "single-auto", "single-black"];

export function validateDocumentTableFormat(attrs: TableAttributes): TableAttributes {
  const { wordTableGrid: grid, wordTableWidth: width } = attrs;
  validateDocumentCellMargins(attrs.wordTableMargins);
  if (attrs.wordTableBorderMode != null && !borderModes.includes(attrs.wordTableBorderMode))
    throw new Error("Unsupported table border format.");
  if (attrs.wordTableAutoFit != null && typeof attrs.wordTableAutoFit !== "boolean")
    throw new Error("Invalid table automatic sizing.");
  if (grid != null && !isGrid(grid)) throw new Error("Use a bounded table column grid.");
  if (width != null) validateWidth(width, grid != null);
  return attrs;
}

function isGrid(grid: unknown): boolean {
  return (
    Array.isArray(grid) &&
    grid.length >= 1 &&
    grid.length <= mostColumns &&
    grid.every((width) => Number.isInteger(width) && width >= 1) &&
    sum(grid) <= widestTable
  );
}

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}

function validateWidth(width: unknown, hasGrid: boolean): void {
  if (!isWidth(width)) throw new Error("Invalid table width.");
  const { kind, value } = width;
  if (kind === "auto" && !(value === 0 && hasGrid))
    throw new Error("Automatic table width needs its original column grid.");
  if (kind === "percent" && !(value > 0 && value <= 100 && isWhole(value * 50)))
    throw new Error("Use a table percentage above zero and at most 100%.");
  if (kind === "points" && !(value > 0 && value <= widestTable / 20 && isWhole(value * 20)))
    throw new Error("Use a table width above zero and at most 20 inches.");
}

function isWidth(width: unknown): width is TableWidth {
  if (typeof width !== "object" || width === null) return false;
  const { kind, value, ...others } = width as Record<string, unknown>;
  return (
    ["auto", "percent", "points"].includes(kind as string) &&
    Number.isFinite(value) &&
    Object.keys(others).length === 0
  );
}
