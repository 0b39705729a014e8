// Where the arrow keys, Enter and Tab lead in the grid.

import { lastGridColumn, lastGridRow } from "../../../core/model/cell-address";
import { cellName } from "../../../formula/cell-address";
import type { WorksheetModel } from "../../model/workbook-model";
import { type CellReader, rowPassesFilter } from "../../rules/filter";
import { cellRange } from "./cell-range";
import { mergeAt } from "../cells/merged-cells";

/** Merged cells are passed in one step. At an edge the same address comes back. */
export function moveSelection(
  address: string,
  key: string,
  merges: readonly string[] = [],
): string {
  const { start: cell } = cellRange(address);
  const { row, col } = cell;
  const columns = () => mergeAt(merges, cell) ?? { start: cell, end: cell };
  switch (key) {
    case "ArrowLeft":
      return cellName(row, Math.max(columns().start.col - 1, 0));
    case "ArrowRight":
    case "Tab":
      return cellName(row, Math.min(columns().end.col + 1, lastGridColumn));
    case "ArrowUp":
      return cellName(Math.max(row - 1, 0), col);
    default:
      return cellName(Math.min(row + 1, lastGridRow), col);
  }
}

/**
 * The same, passing over the rows that the filter hides. `read` gives a cell's calculated
 * value. When nothing but hidden rows follows, the address comes back.
 */
export function moveToShownCell(
  sheet: WorksheetModel,
  address: string,
  key: string,
  read: CellReader,
): string {
  const target = moveSelection(address, key, sheet.merges);
  if (!["ArrowUp", "ArrowDown", "Enter"].includes(key)) return target;
  return firstShownCell(sheet, target, key === "ArrowUp" ? -1 : 1, read) ?? address;
}

/** The cell, or the next one down or up whose row the filter shows. */
export function firstShownCell(
  sheet: WorksheetModel,
  address: string,
  step: 1 | -1,
  read: CellReader,
): string | undefined {
  const { row: first, col } = cellRange(address).start;
  for (let row = first; row >= 0 && row <= lastGridRow; row += step)
    if (rowPassesFilter(sheet, row, read)) return cellName(row, col);
  return undefined;
}
