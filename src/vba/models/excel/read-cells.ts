// What a range reads as: the value of its only cell, or a table of all.

import { parseCellRef } from "../../../formula/cell-address";
import { formatCellValue } from "../../../workbook/formats/format-cell-value";
import { americanSpelling } from "../../../workbook/formats/local-spelling";
import { numberFormatCode } from "../../../workbook/formats/number-format";
import { a1ToR1c1 } from "../../../formula/rewriting/r1c1";
import { isBlankCell } from "../../../calculation/cell-content";
import type { CellValue, WorksheetCell } from "../../../workbook/model/workbook-model";
import { vbaMatrix } from "../../runtime/objects/vba-array";
import { VBA_NULL, type VbaValue } from "../../runtime/values/vba-value";
import { formattedPart } from "./addressing";
import { officeNumberFormatCode } from "./cell-formats";
import { columnCount, rowCount, visitedCells } from "./cells";
import type { RangeObject } from "./excel-object";
import type { CalculateFormula, WorkbookRun } from "./workbook-run";
import { readWorksheetValue } from "./worksheet-value";

type Content = { value: CellValue | undefined; isError: boolean };

export function readValue(run: WorkbookRun, range: RangeObject, isPlain: boolean): VbaValue {
  const date1904 = run.model.date1904 === true;
  const contentOf = cellContents(run, range);
  return readEach(run, range, (cell, address) => {
    const { value, isError } = contentOf(cell, address);
    return readWorksheetValue(value, isError, { format: cell?.format, date1904, isPlain });
  });
}

export function readFormula(run: WorkbookRun, range: RangeObject): VbaValue {
  return readEach(run, range, (cell) => cell?.formula || constant(cell));
}

export function readR1c1Formula(run: WorkbookRun, range: RangeObject): VbaValue {
  return readEach(run, range, (cell, address) => {
    if (!cell?.formula) return constant(cell);
    const { row, col } = parseCellRef(address)!;
    return a1ToR1c1(cell.formula, row, col);
  });
}

/**
 * The text that all cells show, as in America: macros read texts so in every country. Null when
 * it isn't one.
 */
export function readText(run: WorkbookRun, range: RangeObject): VbaValue {
  const date1904 = run.model.date1904 === true;
  const contentOf = cellContents(run, range);
  let common: string | undefined;
  let shown = "";
  for (const [cell, address] of storedCells(run, range)) {
    const { value } = contentOf(cell, address);
    const format = cell?.format;
    const key = JSON.stringify([value ?? null, numberFormatCode(format)]);
    if (common !== undefined && key !== common) return VBA_NULL;
    common = key;
    const type = cell?.formula ? undefined : cell?.type;
    const options = { date1904, spelling: americanSpelling, ...(type && { type }) };
    shown = formatCellValue(value, format, options);
  }
  return shown;
}

export function readNumberFormat(run: WorkbookRun, range: RangeObject): VbaValue {
  let common: string | undefined;
  for (const [cell] of storedCells(run, formattedPart(run, range))) {
    const code = officeNumberFormatCode(cell?.format);
    if (common !== undefined && code !== common) return VBA_NULL;
    common = code;
  }
  return common;
}

function* storedCells(
  run: WorkbookRun,
  range: RangeObject,
): Generator<[WorksheetCell | undefined, string]> {
  const { cells } = run.sheet(range.sheet)!;
  for (const address of visitedCells(run, range)) yield [cells[address], address];
}

function readEach(
  run: WorkbookRun,
  range: RangeObject,
  read: (cell: WorksheetCell | undefined, address: string) => VbaValue,
): VbaValue {
  const values: VbaValue[] = [];
  for (const [cell, address] of storedCells(run, range)) values.push(read(cell, address));
  if (values.length === 1) return values[0];
  const width = columnCount(range);
  const rows = Array.from({ length: rowCount(range) }, (_, row) =>
    values.slice(row * width, (row + 1) * width),
  );
  return vbaMatrix(rows);
}

/** The calculator is made for the first formula, and serves the whole range. */
function cellContents(run: WorkbookRun, { sheet }: RangeObject) {
  let calculate: CalculateFormula | undefined;
  return (cell: WorksheetCell | undefined, address: string): Content => {
    if (!cell?.formula) return { value: storedValue(cell), isError: cell?.type === "error" };
    calculate ??= run.calculator(sheet);
    const { value, error } = calculate(cell.formula, address);
    return { value, isError: error };
  };
}

/** A number may be kept as the text that was typed. */
function storedValue(cell: WorksheetCell | undefined): CellValue | undefined {
  if (isBlankCell(cell)) return undefined;
  const { value, type } = cell!;
  const number = type === "number" ? Number(value) : NaN;
  return Number.isFinite(number) ? number : value;
}

function constant(cell: WorksheetCell | undefined): VbaValue {
  if (isBlankCell(cell)) return "";
  const { value, type } = cell!;
  const reading = { format: undefined, date1904: false, isPlain: true };
  return readWorksheetValue(value, type === "error", reading);
}
