// Rows and columns, as `Rows(3)` or `Columns("B:D")` give them, and their sizes.

import {
  gridColumns,
  gridRows,
  lastGridColumn,
  lastGridRow,
} from "../../../core/model/cell-address";
import { getColIndex, getColName } from "../../../formula/cell-address";
import type { WorksheetModel } from "../../../workbook/model/workbook-model";
import { VbaError, vbaFailure, vbaLimitError } from "../../runtime/values/failures";
import { longNumber } from "../../runtime/values/numbers";
import { VBA_NULL, type VbaValue } from "../../runtime/values/vba-value";
import { members, ownerMembers, readOnly, type Member, type ObjectKind } from "../object-kinds";
import { columnCount, rangeObject, rectangle, rowCount } from "./cells";
import {
  excelObject,
  type Axis,
  type ExcelObject,
  type ExcelObjectKind,
  type RangeObject,
} from "./excel-object";
import { readValue } from "./read-cells";
import type { WorkbookRun } from "./workbook-run";

const mostLines = 20_000;

type Lines = ExcelObject<"dimension"> | ExcelObject<"sheetDimensions">;

const rangeOf = (lines: Lines): RangeObject =>
  lines.kind === "dimension" ? lines.range : wholeSheet(lines.sheet);

function wholeSheet(sheet: number): RangeObject {
  const end = { row: lastGridRow, col: lastGridColumn };
  return rangeObject(sheet, { start: { row: 0, col: 0 }, end });
}

const lineCount = (axis: Axis, range: RangeObject) =>
  axis === "rows" ? rowCount(range) : columnCount(range);

const linesKind: ObjectKind<WorkbookRun, Lines> = {
  members: members<WorkbookRun, Lines>({
    ...ownerMembers,
    parent: readOnly((_run, lines) => excelObject("sheet", { sheet: rangeOf(lines).sheet })),
    worksheet: readOnly((_run, lines) => excelObject("sheet", { sheet: rangeOf(lines).sheet })),
    count: { read: (_run, lines) => longNumber(lineCount(lines.axis, rangeOf(lines))) },
    item: { call: chosenLines },
  }),
  standsFor: (_run, lines) => rangeOf(lines),
  call: chosenLines,
  value: (run, lines) => readValue(run, rangeOf(lines), false),
  items(run, lines) {
    const { axis } = lines;
    const range = rangeOf(lines);
    const count = lineCount(axis, range);
    if (count > mostLines) throw vbaLimitError("Enumerate up to 20,000 rows or columns.");
    return Array.from({ length: count }, (_, at) => {
      run.tick();
      return linesWithin(range, axis, at + 1, at + 1);
    });
  },
};

export const dimensionKind = linesKind as ExcelObjectKind<"dimension">;
export const sheetDimensionsKind = linesKind as ExcelObjectKind<"sheetDimensions">;

// --- Choosing -------------------------------------------------------------------

/** `Rows(3)`, `Rows("2:4")`, `Columns("B:D")`: counted from the start of the range. */
function chosenLines(_run: WorkbookRun, lines: Lines, args: readonly VbaValue[]): VbaValue {
  if (args.length !== 1) throw new VbaError(450);
  const range = rangeOf(lines);
  const [first, last] = positions(lines.axis, args[0]);
  const isWhole = Number.isInteger(first) && Number.isInteger(last);
  if (!isWhole || first < 1 || last < first || last > lineCount(lines.axis, range))
    throw new VbaError(1004);
  return linesWithin(range, lines.axis, first, last);
}

function positions(axis: Axis, chosen: VbaValue): [first: number, last: number] {
  if (typeof chosen === "number") return [chosen, chosen];
  if (typeof chosen !== "string") throw new VbaError(13);
  const parts = chosen.split(":");
  const form = axis === "rows" ? /^[1-9][0-9]*$/ : /^[A-Z]+$/i;
  if (parts.length > 2 || !parts.every((part) => form.test(part))) throw new VbaError(1004);
  const places = parts.map((part) =>
    axis === "rows" ? Number(part) : getColIndex(part.toUpperCase()) + 1,
  );
  return [places[0]!, places.at(-1)!];
}

function linesWithin(range: RangeObject, axis: Axis, first: number, last: number) {
  const { start, end } = rectangle(range);
  const [from, to] = [first - 1, last - 1];
  const lines =
    axis === "rows"
      ? { start: { ...start, row: start.row + from }, end: { ...end, row: start.row + to } }
      : { start: { ...start, col: start.col + from }, end: { ...end, col: start.col + to } };
  return excelObject("dimension", { range: rangeObject(range.sheet, lines), axis });
}

// --- Sizes ----------------------------------------------------------------------

type Sizes = {
  axis: Axis;
  all: number;
  largest: number; // that other programs accept
  smallestShown: number;
  largestShown: number;
  stored: "rowHeights" | "columnWidths";
  usual: "defaultRowHeight" | "defaultColumnWidth";
  fallback: number;
  name(place: number): string;
};

const heights: Sizes = {
  axis: "rows",
  all: gridRows,
  largest: 409.5,
  smallestShown: 6,
  largestShown: 409.5,
  stored: "rowHeights",
  usual: "defaultRowHeight",
  fallback: 22.5,
  name: (place) => String(place + 1),
};

const widths: Sizes = {
  axis: "columns",
  all: gridColumns,
  largest: 255,
  smallestShown: 4,
  largestShown: 100,
  stored: "columnWidths",
  usual: "defaultColumnWidth",
  fallback: 14,
  name: getColName,
};

export const rowHeight = sizeMember(heights);
export const columnWidth = sizeMember(widths);

export const standardHeight = (sheet: WorksheetModel) => usualSize(heights, sheet);
export const standardWidth = (sheet: WorksheetModel) => usualSize(widths, sheet);

const usualSize = ({ usual, fallback }: Sizes, sheet: WorksheetModel) => sheet[usual] ?? fallback;

function sizeMember(sizes: Sizes): Member<WorkbookRun, RangeObject> {
  return {
    read: (run, range) => commonSize(sizes, run.sheet(range.sheet)!, range),
    write: (run, range, value) => resize(run, sizes, range, value),
  };
}

const extent = ({ axis }: Sizes, range: RangeObject) =>
  axis === "rows" ? [range.row, range.lastRow] : [range.col, range.lastCol];

/** Null when there are several. */
function commonSize(sizes: Sizes, sheet: WorksheetModel, range: RangeObject): VbaValue {
  const [first, last] = extent(sizes, range) as [number, number];
  const stored = Object.entries(sheet[sizes.stored] ?? {}).filter(([name]) => {
    const place = sizes.axis === "rows" ? Number(name) - 1 : getColIndex(name);
    return place >= first && place <= last;
  });
  const found = new Set(stored.map(([, size]) => size));
  if (stored.length < last - first + 1) found.add(usualSize(sizes, sheet));
  return found.size === 1 ? [...found][0]! : VBA_NULL;
}

function resize(run: WorkbookRun, sizes: Sizes, range: RangeObject, value: VbaValue): void {
  if (typeof value !== "number" || !(value >= 0 && value <= sizes.largest))
    throw new VbaError(1004);
  if (value < sizes.smallestShown || value > sizes.largestShown)
    throw vbaFailure("Hidden or out-of-range worksheet dimensions are not implemented yet.");
  const [first, last] = extent(sizes, range) as [number, number];
  const count = last - first + 1;
  if (count === sizes.all) {
    const isByHand = sizes.axis === "rows" && { defaultRowHeightManual: true };
    run.changeSheet(range.sheet, { [sizes.usual]: value, [sizes.stored]: {}, ...isByHand });
    return run.editedUnchecked();
  }
  if (count > mostLines) throw vbaLimitError("Resize up to 20,000 rows or columns at once.");
  const changed = { ...run.sheet(range.sheet)![sizes.stored] };
  for (let place = first; place <= last; place++) {
    run.tick();
    run.editedCell();
    changed[sizes.name(place)] = value;
  }
  run.changeSheet(range.sheet, { [sizes.stored]: changed });
}
