// How large the rows and columns of a worksheet are, and how far its grid reaches. Rows that
// the filter hides have no height; rows without a height of their own fit their texts.

import { gridColumns, gridRows } from "../../../../../core/model/cell-address";
import { entryNames } from "../../../../../core/model/entry-names";
import {
  dataRange,
  getColIndex,
  parseCellRef,
  type CellPosition,
} from "../../../../../formula/cell-address";
import type { WorksheetModel } from "../../../../../workbook/model/workbook-model";
import {
  usualColumnWidth,
  usualRowHeight,
} from "../../../../../workbook/model/worksheet-dimensions";
import { filteredRows, mostFilteredRows } from "../../../../../workbook/rules/filter";
import type { SheetValues } from "../../values/sheet-values";
import { linesOf, startOf, type Lines } from "./lines";
import type { ColumnSpan } from "./sheet-window";

export type SheetSizes = {
  readonly rows: Lines;
  readonly columns: Lines;
  /** By row, from left to right. */
  readonly merges: ReadonlyMap<number, readonly ColumnSpan[]>;
};

/** Kept as long as the values are: a formula may change them without changing the worksheet. */
const knownSizes = new WeakMap<Values, SheetSizes>();

/** Worked out once for the values, with room around the active cell. */
export function sizesFor(values: Values, activeCell: string): SheetSizes {
  const sizes = knownSizes.get(values) ?? sheetSizes(values);
  knownSizes.set(values, sizes);
  return withRoomFor(sizes, parseCellRef(activeCell)!);
}

type Values = Pick<SheetValues, "model" | "sheet" | "value" | "text" | "number">;

const pixelsPerPoint = 4 / 3;
const usualTextSize = 11; // points
const tallestText = 400; // pixels

/** Sizes in pixels. The grid reaches some way beyond the last cell. */
export function sheetSizes(values: Values): SheetSizes {
  const { sheet } = values;
  const columns = linesOf(0, columnWidth(sheet.defaultColumnWidth), columnWidths(sheet));
  const merges = mergesByRow(sheet);
  const { heights, last } = rowHeights(values, columns, merges);
  const count = gridReaching(last);
  return {
    rows: linesOf(count.rows, usualHeight(sheet), heights),
    columns: { ...columns, count: count.columns },
    merges,
  };
}

function withRoomFor(sizes: SheetSizes, activeCell: CellPosition): SheetSizes {
  const { rows, columns } = gridReaching(activeCell);
  if (rows <= sizes.rows.count && columns <= sizes.columns.count) return sizes;
  return {
    ...sizes,
    rows: { ...sizes.rows, count: Math.max(rows, sizes.rows.count) },
    columns: { ...sizes.columns, count: Math.max(columns, sizes.columns.count) },
  };
}

function gridReaching({ row, col }: CellPosition) {
  return {
    rows: Math.min(gridRows, 1 + Math.max(99, row + 20)),
    columns: Math.min(gridColumns, 1 + Math.max(25, col + 5)),
  };
}

// --- Columns ------------------------------------------------------------------

export const columnWidth = (characters = usualColumnWidth) => Math.max(60, characters * 8 + 12);

/** The narrowest column of this width, in characters. */
export const charactersFor = (width: number) => Math.ceil((width - 12) / 8);

function columnWidths({ columnWidths = {} }: WorksheetModel): Map<number, number> {
  return new Map(
    Object.entries(columnWidths).map(([letters, characters]) => [
      getColIndex(letters),
      columnWidth(characters),
    ]),
  );
}

function mergesByRow({ merges = [] }: WorksheetModel): Map<number, ColumnSpan[]> {
  const byRow = new Map<number, ColumnSpan[]>();
  for (const { start, end } of merges.map(dataRange)) {
    // Foreign workbooks may merge several rows. Those cells are drawn one by one.
    if (start.row !== end.row || start.col === end.col) continue;
    const merge = { start: start.col, end: end.col + 1 };
    const row = byRow.get(start.row);
    if (row) row.push(merge);
    else byRow.set(start.row, [merge]);
  }
  for (const row of byRow.values()) row.sort((a, b) => a.start - b.start);
  return byRow;
}

// --- Rows ---------------------------------------------------------------------

const usualHeight = ({ defaultRowHeight = usualRowHeight }: WorksheetModel) =>
  defaultRowHeight * pixelsPerPoint;

/** The rows of another height than usual, and the corner behind all cells. */
function rowHeights(values: Values, columns: Lines, merges: SheetSizes["merges"]) {
  const { sheet, model } = values;
  const defaultSize = model.defaultFormat?.size;
  const given = sheet.rowHeights ?? {};
  const usual = usualHeight(sheet);
  const heights = new Map<number, number>();
  const last = { row: 0, col: 0 };

  for (const address of entryNames(sheet.cells)) {
    const { row, col } = parseCellRef(address)!;
    if (row > last.row) last.row = row;
    if (col > last.col) last.col = col;
    if (sheet.defaultRowHeightManual || row + 1 in given) continue;
    const { wrap, size = defaultSize } = sheet.cells[address]!.format ?? {};
    const height =
      wrap && values.number(address) === undefined
        ? textHeight(size, wrappedText(values, address, { row, col }, columns, merges))
        : lineHeight(size);
    if (height > (heights.get(row) ?? usual)) heights.set(row, height);
  }

  for (const row in given) heights.set(Number(row) - 1, given[row]! * pixelsPerPoint);
  for (const row of hiddenRows(values)) heights.set(row, 0);
  return { heights, last };
}

type WrappedText = { text: string; width: number };

/** Only texts that wrap are read: a formula need not be calculated to know its one line. */
function wrappedText(
  values: Values,
  address: string,
  { row, col }: CellPosition,
  columns: Lines,
  merges: SheetSizes["merges"],
): WrappedText {
  const cell = values.sheet.cells[address]!;
  const { start, end } = merges.get(row)?.find(({ start }) => start === col) ?? {
    start: col,
    end: col + 1,
  };
  const text = cell.formula ? values.text(address) : String(cell.value ?? "");
  return { text, width: startOf(columns, end) - startOf(columns, start) };
}

function textHeight(size = usualTextSize, content: WrappedText): number {
  const letter = size * pixelsPerPoint;
  return linesHeight(wrappedLines(content, letter), letter);
}

const usualLineHeight = linesHeight(1, usualTextSize * pixelsPerPoint);

function lineHeight(size: number | undefined): number {
  return size === undefined ? usualLineHeight : linesHeight(1, size * pixelsPerPoint);
}

function linesHeight(lines: number, letter: number): number {
  return Math.min(tallestText, Math.ceil(lines * letter * 1.3 + 8));
}

/** An estimate, so that heights are known without laying out any text. */
function wrappedLines({ text, width }: WrappedText, letter: number): number {
  const room = Math.max(30, width - 12);
  return text
    .split("\n")
    .reduce((sum, line) => sum + Math.max(1, Math.ceil((lineWidth(line) * letter) / room)), 0);
}

const usualLetterWidth = 0.56; // of its height
// Chinese, Japanese and Korean characters are as wide as high.
const square = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\uff01-\uff60]/g;

function lineWidth(line: string): number {
  const squares = line.match(square)?.length ?? 0;
  return squares + (line.length - squares) * usualLetterWidth;
}

function hiddenRows({ sheet, value }: Values): ReadonlySet<number> {
  const { autoFilter } = sheet;
  if (!autoFilter) return new Set();
  const { start, end } = dataRange(autoFilter.ref);
  // A filter that is too tall is drawn only until it is refused.
  return end.row - start.row > mostFilteredRows ? new Set() : filteredRows(sheet, value);
}
