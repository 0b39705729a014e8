// Merges cells within a row, takes merges apart, and finds the merge of a cell. A merge
// shows its first cell only: nothing may disappear behind it.

import { areaText, rangesOverlap } from "../../../formula/cell-area";
import {
  type CellPosition,
  type CellRectangle,
  cellName,
  dataRange,
  parseCellRef,
} from "../../../formula/cell-address";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { cellRange } from "../selection/cell-range";
import { type ChangedCells, hasContent } from "./with-cells";
import { withSheet } from "../with-sheet";

const overlap = "Unmerge the existing cells first.";

export function mergeCells(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
): WorkbookModel {
  const range = cellRange(selection);
  if (range.start.row !== range.end.row)
    throw new Error("Select cells within one row to merge in this preview.");
  if (range.count === 1) throw new Error("Select two or more neighboring cells.");
  return withSheet(model, sheetIndex, (sheet) => {
    const { merges = [], cells } = sheet;
    if (range.ids.slice(1).some((address) => hasContent(cells[address])))
      throw new Error("Move the other cell values first. Merging will not discard them.");
    if (merges.some((merge) => rangesOverlap(dataRange(merge), range))) throw new Error(overlap);
    return { ...sheet, merges: [...merges, areaText(range)] };
  });
}

/** Takes apart every merge that the selection touches. The cells keep their contents. */
export function unmergeCells(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
): WorkbookModel {
  const range = cellRange(selection);
  return withSheet(model, sheetIndex, (sheet) => {
    const merges = sheet.merges?.filter((merge) => !rangesOverlap(dataRange(merge), range));
    return { ...sheet, ...(merges && { merges }) };
  });
}

/** The merge that shows in the place of this cell. */
export function mergeAt(
  merges: readonly string[] | undefined,
  { row, col }: CellPosition,
): CellRectangle | undefined {
  return merges
    ?.map(dataRange)
    .find(({ start, end }) => start.row === row && start.col <= col && end.col >= col);
}

/** The cell that shows in the place of this one. Merges of several rows are drawn cell by cell. */
export function shownCell(merges: readonly string[] | undefined, address: string): string {
  const { start: cell } = cellRange(address);
  const merge = mergeAt(merges, cell);
  const isMerged = merge && merge.start.row === merge.end.row;
  return cellName(cell.row, isMerged ? merge.start.col : cell.col);
}

/** Refuses new contents that nobody would see, though formulas count them. */
export function checkHiddenCells({ merges = [] }: WorksheetModel, changed: ChangedCells): void {
  const byRow = new Map<number, CellRectangle[]>();
  for (const merge of merges) {
    const range = dataRange(merge);
    const row = byRow.get(range.start.row);
    if (row) row.push(range);
    else byRow.set(range.start.row, [range]);
  }
  if (byRow.size === 0) return;
  for (const [address, cell] of changed) {
    if (!hasContent(cell)) continue;
    const { row, col } = parseCellRef(address)!;
    if (byRow.get(row)?.some(({ start, end }) => start.col < col && end.col >= col))
      throw new Error(overlap);
  }
}
