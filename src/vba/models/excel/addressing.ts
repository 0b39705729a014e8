// The ways to a range: `Range("A1:B2")`, `Cells(2, 3)`, `Offset`, `Resize` and the like.

import { gridColumns, lastGridColumn } from "../../../core/model/cell-address";
import { type CellRectangle, parseCellRef } from "../../../formula/cell-address";
import { namedReference } from "../../../workbook/names/named-reference";
import { numericNumber } from "../../runtime/values/conversions";
import { vbaFailure } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";
import { columnCount, makeRange, rowCount } from "./cells";
import { isExcelObject, type ExcelObject, type RangeObject } from "./excel-object";
import { withMacroErrors } from "../macro-errors";
import type { WorkbookRun } from "./workbook-run";

type Arguments = readonly VbaValue[];

/** An omitted or empty argument gives the fallback. */
const numberOr = (value: VbaValue, fallback: number) =>
  value === undefined ? fallback : numericNumber(value);

// --- From a worksheet -----------------------------------------------------------

/** `Range` without a worksheet: that of the given cells, or else the active one. */
export function activeRange(run: WorkbookRun, _globals: unknown, args: Arguments): RangeObject {
  const [first] = args;
  return sheetRange(run, { sheet: isCells(first) ? first.sheet : run.activeSheet }, args);
}

export function sheetRange(
  run: WorkbookRun,
  { sheet }: Pick<ExcelObject<"sheet">, "sheet">,
  [first, last]: Arguments,
): RangeObject {
  if (first === undefined) throw vbaFailure("Range needs a cell address.");
  if (isCells(first)) return rangeBetween(run, sheet, first, last);
  if (typeof first !== "string" || (last !== undefined && typeof last !== "string"))
    throw vbaFailure("Use A1 cell addresses.");
  if (first.includes("!") || last?.includes("!"))
    throw vbaFailure("Use Worksheets(name).Range(address) for another worksheet.");
  if (!first.includes(":") && !isCellAddress(first)) {
    if (last !== undefined)
      throw vbaFailure("Combined named Range endpoints are not implemented yet.");
    return namedRange(run, sheet, first);
  }
  const parts = first.split(":");
  if (parts.length > 2) throw vbaFailure("Use one rectangular range.");
  return makeRange(run, sheet, parts[0]!, last ?? parts.at(-1));
}

/** Letters beyond the last column make a name, such as "Sales2024". */
function isCellAddress(text: string): boolean {
  const cell = parseCellRef(text.replaceAll("$", ""));
  return cell !== undefined && cell.col <= lastGridColumn;
}

const isCells = (value: VbaValue): value is RangeObject => isExcelObject(value, "range");

/** A forgotten dot before Cells names those of another worksheet. */
function rangeBetween(
  run: WorkbookRun,
  sheet: number,
  first: RangeObject,
  last: VbaValue,
): RangeObject {
  const end = last ?? first;
  if (!isCells(end) || first.sheet !== sheet || end.sheet !== sheet)
    throw vbaFailure("Use cells from one worksheet.");
  if (last === undefined)
    return makeRange(run, sheet, first, { row: first.lastRow, col: first.lastCol });
  return makeRange(run, sheet, first, end);
}

function namedRange(run: WorkbookRun, sheet: number, name: string): RangeObject {
  const { model, activeCell } = run;
  return withMacroErrors(undefined, () =>
    referredRange(
      run,
      namedReference(model, model.sheets[sheet]!.name, name, undefined, activeCell),
    ),
  );
}

/** Where a name leads to. */
export function referredRange(
  run: WorkbookRun,
  { sheet, ref }: { sheet: string; ref: string },
): RangeObject {
  const name = sheet.toLowerCase();
  const place = run.model.sheets.findIndex((one) => one.name.toLowerCase() === name);
  const [first, last] = ref.split(":");
  return makeRange(run, place, first!, last);
}

export function sheetCell(
  run: WorkbookRun,
  { sheet }: Pick<ExcelObject<"sheet">, "sheet">,
  [row, column]: Arguments,
): RangeObject {
  return makeRange(run, sheet, { row: place(row), col: place(column) });
}

/** Column letters are no place. */
function place(index: VbaValue): number {
  if (index === undefined) return NaN;
  try {
    return numericNumber(index) - 1;
  } catch {
    return NaN;
  }
}

export function usedRange(run: WorkbookRun, sheet: number): RangeObject {
  const { start, end } = storedArea(run, sheet);
  return makeRange(run, sheet, start, end);
}

/** Around all stored cells, also those that only have a format or a note. */
function storedArea(run: WorkbookRun, sheet: number): CellRectangle {
  const start = { row: Infinity, col: Infinity };
  const end = { row: 0, col: 0 };
  for (const address in run.sheet(sheet)!.cells) {
    const { row, col } = parseCellRef(address)!;
    if (row < start.row) start.row = row;
    if (row > end.row) end.row = row;
    if (col < start.col) start.col = col;
    if (col > end.col) end.col = col;
  }
  return { start: Number.isFinite(start.row) ? start : end, end };
}

const columnZ = 25;

/**
 * The cells that have the formats of a range. Each of them is stored, and whole rows have
 * more than a worksheet takes.
 */
export function formattedPart(run: WorkbookRun, range: RangeObject): RangeObject {
  if (columnCount(range) < gridColumns) return range;
  const { end } = storedArea(run, range.sheet);
  return { ...range, lastCol: Math.max(end.col, columnZ) };
}

// --- From a range ---------------------------------------------------------------

/** One index counts along the rows. The cell may lie outside of the range. */
export function rangeItem(run: WorkbookRun, range: RangeObject, args: Arguments): RangeObject {
  if (args.length < 1 || args.length > 2) throw vbaFailure("Use Range.Item(row, column).");
  const first = place(args[0]);
  const width = columnCount(range);
  const [row, col] =
    args.length === 2 ? [first, place(args[1])] : [Math.floor(first / width), first % width];
  return makeRange(run, range.sheet, { row: range.row + row, col: range.col + col });
}

export function offsetRange(
  run: WorkbookRun,
  { sheet, row, col, lastRow, lastCol }: RangeObject,
  [rowOffset, columnOffset]: Arguments,
): RangeObject {
  const [down, right] = [numberOr(rowOffset, 0), numberOr(columnOffset, 0)];
  const first = { row: row + down, col: col + right };
  return makeRange(run, sheet, first, { row: lastRow + down, col: lastCol + right });
}

export function resizedRange(
  run: WorkbookRun,
  range: RangeObject,
  [rowSize, columnSize]: Arguments,
): RangeObject {
  const rows = numberOr(rowSize, rowCount(range));
  const columns = numberOr(columnSize, columnCount(range));
  if (rows < 1 || columns < 1) throw vbaFailure("Resize dimensions must be positive.");
  const end = { row: range.row + rows - 1, col: range.col + columns - 1 };
  return makeRange(run, range.sheet, range, end);
}
