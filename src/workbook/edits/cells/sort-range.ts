// Sorts the rows of a range by its first column. Cells move with their formats and notes;
// a row without a value in that column counts as the smallest.

import { holdsNumber } from "../../../calculation/cell-content";
import { userLanguage } from "../../../core/model/user-language";
import { areaText, isWithin } from "../../../formula/cell-area";
import {
  type CellPosition,
  type CellRectangle,
  cellName,
  dataRange,
  parseCellRef,
} from "../../../formula/cell-address";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { withChanges } from "../../model/with-changes";
import { cellRange } from "../selection/cell-range";
import { withSheet } from "../with-sheet";
import { checkHiddenCells } from "./merged-cells";
import { hasContent, withCells } from "./with-cells";

type SortOptions = {
  descending?: boolean;
  header?: boolean; // the first row is a heading and stays
};

export function sortRange(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
  { descending = false, header = true }: SortOptions = {},
): WorkbookModel {
  const { start, end } = cellRange(selection);
  const data = { start: { ...start, row: start.row + (header ? 1 : 0) }, end };
  if (data.start.row >= end.row) throw new Error("Select at least two data rows to sort.");
  const sheet = model.sheets[sheetIndex];
  if (!sheet) throw new Error("Choose a worksheet.");

  const rows = storedRows(sheet, data);
  const sorted = sortedRows(rows, data, descending);
  const changed = new Map<string, WorksheetCell | undefined>();
  for (const { row, cells } of rows)
    for (const col of cells.keys()) changed.set(cellName(row, col), undefined);
  for (const { row, cells } of sorted)
    for (const [col, cell] of cells) changed.set(cellName(row, col), cell);
  for (const [address, cell] of changed) if (cell === sheet.cells[address]) changed.delete(address);
  if (changed.size === 0) return model;
  checkHiddenCells(sheet, changed);
  return withSheet(withCells(model, sheetIndex, changed), sheetIndex, (after) =>
    withChanges(after, { cutCells: sortedCut(sheet, data, rows, sorted) }),
  );
}

/** Cut cells go with their rows, as long as these stay together. */
function sortedCut({ cutCells }: WorksheetModel, data: CellRectangle, rows: Row[], sorted: Row[]) {
  const cut = cutCells && dataRange(cutCells);
  if (!cut || !isWithin(data, cut.start) || !isWithin(data, cut.end)) return cutCells;
  const places = new Map(sorted.map(({ cells, row }) => [cells, row]));
  const moved = rows.filter(({ row }) => row >= cut.start.row && row <= cut.end.row);
  const down = moved.map(({ row, cells }) => places.get(cells)! - row);
  if (!down.every((rowsDown) => rowsDown === down[0])) return undefined;
  const movedPlace = ({ row, col }: CellPosition) => ({ row: row + (down[0] ?? 0), col });
  return areaText({ start: movedPlace(cut.start), end: movedPlace(cut.end) });
}

type Row = { row: number; cells: Map<number, WorksheetCell> }; // the cells by column

/** The rows that hold any cells, from the top. A selection may have a million others. */
function storedRows({ cells }: WorksheetModel, data: CellRectangle): Row[] {
  const rows = new Map<number, Row>();
  for (const address in cells) {
    const { row, col } = parseCellRef(address)!;
    if (!isWithin(data, { row, col })) continue;
    if (cells[address].formula)
      throw new Error(
        "Sort value-only ranges in this preview. Formula cells stay in their original positions.",
      );
    let found = rows.get(row);
    if (!found) rows.set(row, (found = { row, cells: new Map() }));
    found.cells.set(col, cells[address]);
  }
  return [...rows.values()].sort((one, other) => one.row - other.row);
}

/** The same rows in their new places. Equal ones keep their order. */
function sortedRows(rows: Row[], { start, end }: CellRectangle, descending: boolean): Row[] {
  const key = ({ cells }: Row) => cells.get(start.col);
  const withKey = rows.filter((row) => hasContent(key(row)));
  const firstWithKey = descending ? start.row : end.row + 1 - withKey.length;
  const ordered = withKey
    .toSorted((one, other) => compareCells(key(one)!, key(other)!) * (descending ? -1 : 1))
    .map(({ cells }, at) => ({ row: firstWithKey + at, cells }));

  let keysAbove = 0; // each makes the blank rows below it move up by one
  const blank = rows.flatMap((row) => {
    if (hasContent(key(row))) {
      keysAbove++;
      return [];
    }
    return { ...row, row: row.row - keysAbove + (descending ? withKey.length : 0) };
  });
  return [...ordered, ...blank];
}

/**
 * The order in which people want rows: "Part 9" before "Part 10", and Ä beside A, or where else the
 * user's language has it.
 */
export const sortingOrder = new Intl.Collator(userLanguage, { sensitivity: "base", numeric: true })
  .compare;

function compareCells(one: WorksheetCell, other: WorksheetCell): number {
  return holdsNumber(one) && holdsNumber(other)
    ? Number(one.value) - Number(other.value)
    : sortingOrder(String(one.value), String(other.value));
}
