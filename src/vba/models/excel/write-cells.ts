// Puts values, formulas and formats into the cells of a range. All of it is checked before
// the first cell changes.

import { dataRange, parseCellRef } from "../../../formula/cell-address";
import { addresses, isWithin, rangesOverlap } from "../../../formula/cell-area";
import { r1c1ToA1 } from "../../../formula/rewriting/r1c1";
import { relativeFormula } from "../../../formula/rewriting/relative-formula";
import { parseCellInput } from "../../../workbook/edits/cells/cell-input";
import { patchedFormat } from "../../../workbook/edits/cells/format-range";
import { emptiedCell } from "../../../workbook/edits/cells/with-cells";
import { withRenamedHeadings } from "../../../workbook/edits/tables/renamed-headings";
import { americanSpelling } from "../../../workbook/formats/local-spelling";
import type { CellFormat, CellValue, WorksheetCell } from "../../../workbook/model/workbook-model";
import { arrayRows, type PlainRows } from "../../runtime/objects/vba-array";
import { vbaFailure } from "../../runtime/values/failures";
import { isVbaArray, type VbaValue } from "../../runtime/values/vba-value";
import { formattedPart } from "./addressing";
import { columnCount, firstCell, rectangle, rowCount, visitedCells } from "./cells";
import type { RangeObject } from "./excel-object";
import type { WorkbookRun } from "./workbook-run";
import { writeWorksheetValue } from "./worksheet-value";

const longestText = 100_000; // UTF-16 units

type WrittenMember = "value" | "formula" | "formulaR1c1";

export function writeCells(
  run: WorkbookRun,
  range: RangeObject,
  value: VbaValue,
  member: WrittenMember,
): void {
  const valueAt = valuesOf(range, value);
  // One formula for all is that of the first cell, as in a fill.
  const writtenFor = isVbaArray(value) ? undefined : firstCell(range);
  const { cells } = run.sheet(range.sheet)!;
  const prepared: [string, WorksheetCell][] = [];
  for (const address of visitedCells(run, range)) {
    const place = { address, writtenFor: writtenFor ?? address };
    const written = valueAt(prepared.length);
    prepared.push([address, newCell(run, cells[address], place, written, member)]);
  }
  followHeadings(run, range, () => {
    for (const [address, cell] of prepared) {
      run.editedCell();
      const isBlank = !(address in cells) && Object.keys(cell).length === 0;
      if (!isBlank) run.setCell(range.sheet, address, cell);
    }
  });
}

/** One value for all cells, or an array that has a value for each. */
function valuesOf(range: RangeObject, value: VbaValue): (at: number) => VbaValue {
  if (!isVbaArray(value)) return () => value;
  const rows = arrayRows(value) as readonly PlainRows[];
  const width = columnCount(range);
  const isRow = (row: PlainRows): row is readonly VbaValue[] =>
    Array.isArray(row) && row.length === width;
  if (rows.length !== rowCount(range) || !rows.every(isRow))
    throw vbaFailure("Array dimensions must match the target range.");
  return (at) => rows[Math.floor(at / width)]![at % width];
}

/** `writtenFor`: the cell in which a formula means what it says. */
type Place = { address: string; writtenFor: string };

function newCell(
  { model }: WorkbookRun,
  cell: WorksheetCell | undefined,
  place: Place,
  given: VbaValue,
  member: WrittenMember,
): WorksheetCell {
  const { value, isError, format } = writeWorksheetValue(given, {
    format: cell?.format,
    date1904: model.date1904 === true,
  });
  const content = cellValue(value);
  const rest: WorksheetCell = { ...emptiedCell(cell), ...(format && { format }) };
  // COUNTA would count an empty text, and macros go through their lists up to the first empty cell.
  if (content === undefined || content === "") return rest;
  if (isError) return { ...rest, value: content, type: "error" };
  if (typeof content !== "string")
    return { ...rest, value: content, type: typeof content as "number" | "boolean" };
  // Texts mean what they mean to the macro, whoever runs it.
  if (!content.startsWith("="))
    return parseCellInput(content, rest, { date1904: model.date1904, spelling: americanSpelling });
  if (member === "value") return { ...rest, value: content, type: "text" };
  return { ...parseCellInput(formulaIn(place, content, member), rest, model), type: "text" };
}

function formulaIn({ address, writtenFor }: Place, text: string, member: WrittenMember): string {
  if (member === "formula")
    return address === writtenFor ? text : relativeFormula(text, writtenFor, address);
  const { row, col } = parseCellRef(address)!;
  return r1c1ToA1(text, row, col);
}

/** What a cell can hold; nothing for Empty. */
export function cellValue(value: VbaValue): CellValue | undefined {
  const isStorable =
    value === undefined ||
    typeof value === "boolean" ||
    (typeof value === "string" && value.length <= longestText) ||
    (typeof value === "number" && Number.isFinite(value));
  if (!isStorable) throw vbaFailure("Use a finite number, text or Boolean value.");
  return value;
}

export function clearContents(run: WorkbookRun, range: RangeObject): void {
  followHeadings(run, range, () => {
    const { cells } = run.sheet(range.sheet)!;
    for (const address of visitedCells(run, range)) {
      run.editedUnchecked();
      const cell = cells[address];
      if (cell) run.setCell(range.sheet, address, emptiedCell(cell));
    }
  });
}

/** Formulas that name a column of a table go on to mean it when it gets another heading. */
function followHeadings(run: WorkbookRun, range: RangeObject, edit: () => void): void {
  const before = run.model;
  const sheet = run.sheet(range.sheet)!;
  const headings = (sheet.tables ?? [])
    .map(({ ref }) => dataRange(ref))
    .map(({ start, end }) => ({ start, end: { row: start.row, col: end.col } }))
    .filter((row) => rangesOverlap(row, rectangle(range)));
  if (headings.length === 0) return edit();
  // The list of cells may be written into, so the old headings are kept apart.
  const cells = Object.fromEntries(
    headings.flatMap((row) => [...addresses(row)]).map((at) => [at, sheet.cells[at] ?? {}]),
  );
  edit();
  const old = { ...before, sheets: before.sheets.with(range.sheet, { ...sheet, cells }) };
  const written = {
    has: (address: string) => isWithin(rectangle(range), parseCellRef(address)!),
  };
  run.replaceModel(withRenamedHeadings(old, run.model, range.sheet, written));
}

/** Every cell gets this look on top of its own. `edited` counts each. */
export function formatCells(
  run: WorkbookRun,
  range: RangeObject,
  patch: CellFormat,
  edited: () => void,
): void {
  const { cells } = run.sheet(range.sheet)!;
  const formats = new Map<CellFormat | undefined, CellFormat>();
  for (const address of visitedCells(run, formattedPart(run, range))) {
    const before = cells[address]?.format;
    const format = formats.get(before) ?? patchedFormat(before, patch);
    formats.set(before, format);
    edited();
    run.setCell(range.sheet, address, { ...cells[address], format });
  }
}
