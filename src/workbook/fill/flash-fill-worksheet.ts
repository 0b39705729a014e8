// Flash Fill: the cells that somebody typed into a column are examples of how its texts
// are put together from the columns beside it, and the blank ones are filled likewise.

import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { lastGridColumn, lastGridRow } from "../../core/model/cell-address";
import { type CellRectangle, cellName, dataRange, getColName } from "../../formula/cell-address";
import { areaText } from "../../formula/cell-area";
import { formatCellValue } from "../formats/format-cell-value";
import type {
  CellFormat,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../model/workbook-model";
import { type FillProgress, worksheetFillArea } from "./fill-area";
import { copiedCells, formattedCell, withFilledCells } from "./filled-cells";
import type { FlashFillAtom } from "./flash-fill/atoms";
import { type FlashFillBudget, flashFillBudget } from "./flash-fill/budget";
import {
  applyFlashFillPattern,
  type FlashFillExample,
  inferFlashFillPattern,
} from "./flash-fill/pattern";

export type FlashFillWorksheetOptions = FillProgress & {
  sourceRef?: string; // the empty text looks for columns beside the output
  header?: boolean; // the first row is neither an example nor filled
  onWork?: () => void; // at each step of work
};

export type FlashFillResult = {
  model: WorkbookModel;
  changes: FlashFillChange[]; // in the order of rows
  exampleCount: number;
  range: string; // the output, as far down as it was filled
  sources: string[]; // column letters from left to right
  pattern: FlashFillAtom<string>[];
};

type FlashFillChange = { address: string; value: string | number };

const mostSources = 8;
/**
 * Both sides together give at most 2 × 4 = 8 columns, as many as a chosen source range may have.
 */
const mostBeside = 4; // source columns found on each side
const mostRows = 20_000;

/**
 * Settles the output range and its sources, reads all rows, learns a pattern from the filled ones
 * and applies it to every row. Filled rows check the pattern, blank ones receive its result. Cells
 * are written to a copy, so a refusal at any point leaves the given model as it was.
 */
export function flashFillWorksheet(
  model: WorkbookModel,
  index: number,
  ref: string,
  { sourceRef = "", header = false, onCell, onWork }: FlashFillWorksheetOptions = {},
): FlashFillResult {
  const { area, sheet } = worksheetFillArea(model, index, ref);
  if (area.start.col !== area.end.col) throw new Error("Flash Fill needs a single output column.");
  if (typeof header !== "boolean") throw new Error("Choose whether the first row is a heading.");
  // One budget serves searching, reading, learning and applying, so their work adds up over the
  // whole call.
  const budget = flashFillBudget(onWork);

  const output = sourceRef ? area : withRowsBeside(sheet, area, budget);
  const range = areaText(output);
  // Rows added below haven't been checked yet and may meet a merge, a table or a note. Only the
  // refusal matters here, as the worksheet is the same.
  if (output !== area) worksheetFillArea(model, index, range);
  const sources = sourceRef
    ? chosenColumns(sourceRef, output)
    : columnsBeside(sheet, output, budget);
  if (sources.length === 0)
    throw new Error("Flash Fill needs source data beside the output column.");

  // A heading is left out of the rows but stays in the reported range.
  const rows = readRows(sheet, output, {
    sources,
    firstRow: output.start.row + (header ? 1 : 0),
    textOf: cellReader(model, sheet, budget),
  });
  const examples = rows.filter(isExample);
  // Equal examples count once, so many repeated rows don't use up the number that can be learned
  // from. The JSON key keeps fields apart: "ab", "c" differs from "a", "bc".
  const distinct = new Map(
    examples.map(({ fields, output }) => [JSON.stringify([output, fields]), { fields, output }]),
  );
  // Refuses an empty list, so examples[0] exists further down.
  const pattern = inferFlashFillPattern([...distinct.values()], { budget });

  const cells = copiedCells(sheet.cells);
  const changes: FlashFillChange[] = [];
  // A single text among the examples makes all results texts, even those that look like numbers.
  const areNumbers = examples.every((example) => example.isNumber);
  for (const { address, fields, output } of rows) {
    // Without this a pattern with fixed text, such as ", ", would write it into rows that have no
    // source data.
    const isEmpty = fields.every((field) => field === "");
    const result = isEmpty
      ? ""
      : wholeCharacters(applyFlashFillPattern(pattern, fields, { budget }));
    // What was typed is never overwritten. The pattern must reproduce it, also in rows without
    // source data, where only an empty result is possible.
    if (output !== undefined) {
      if (result !== output)
        throw new Error("Flash Fill examples conflict. Correct an example and preview again.");
    } else if (result !== "") {
      const value = areNumbers ? numberOrText(result) : result;
      onCell?.();
      const content: WorksheetCell =
        typeof value === "string" ? { value, type: "text" } : { value };
      // The format comes from the first example and replaces one that the blank cell had.
      cells[address] = formattedCell(content, examples[0].format);
      changes.push({ address, value });
    }
  }
  // Atoms name a column by its place among the sources. With sources B and D, place 1 becomes "D".
  return {
    model: withFilledCells(model, index, cells, "Flash Fill"),
    changes,
    exampleCount: examples.length,
    range,
    sources: sources.map(getColName),
    pattern: pattern.map((atom) =>
      atom.kind === "literal" ? atom : { ...atom, column: getColName(sources[atom.column]) },
    ),
  };
}

// --- Where the data stands ------------------------------------------------------

function hasValue(sheet: WorksheetModel, row: number, col: number): boolean {
  // A formula counts even before it has a result. 0 and false are values too; only null, undefined
  // and the empty text are blank.
  const cell: WorksheetCell | undefined = sheet.cells[cellName(row, col)];
  return !!cell?.formula || (cell?.value ?? "") !== "";
}

/** A single output cell stands for all rows below it that have something right beside them. */
function withRowsBeside(
  sheet: WorksheetModel,
  area: CellRectangle,
  budget: FlashFillBudget,
): CellRectangle {
  const { row, col } = area.start;
  // Several rows are a deliberate choice and stay as they are. The same object is returned, by
  // which the caller sees that nothing needs checking again.
  if (area.end.row > row) return area;
  const neighbours = [col - 1, col + 1].filter((column) => column >= 0 && column <= lastGridColumn);
  const limit = Math.min(row + mostRows - 1, lastGridRow);
  let last = row;
  // One filled neighbour is enough for a row to count, and the first row with none ends the range.
  // From C2, with data beside rows 3 to 5, the result is C2:C5. Values in the output column itself
  // play no part.
  while (last < limit) {
    budget.step();
    if (!neighbours.some((column) => hasValue(sheet, last + 1, column))) break;
    last += 1;
  }
  return { start: area.start, end: { row: last, col } };
}

/**
 * The rows must match exactly because fields and output are read from the same row. D1:L3 is
 * refused for its nine columns, B1:D3 beside output C for including it.
 */
function chosenColumns(sourceRef: string, output: CellRectangle): number[] {
  const { start, end } = dataRange(sourceRef);
  const count = end.col - start.col + 1;
  const column = output.start.col;
  if (
    start.row !== output.start.row ||
    end.row !== output.end.row ||
    (start.col <= column && column <= end.col) ||
    count > mostSources
  )
    throw new Error(
      "Choose up to eight source columns on the same rows, excluding the output column.",
    );
  return Array.from({ length: count }, (_, at) => start.col + at);
}

/** On each side, the columns up to the first without any value. */
function columnsBeside(
  sheet: WorksheetModel,
  { start, end }: CellRectangle,
  budget: FlashFillBudget,
): number[] {
  // One value in any row of the output is enough, a heading included.
  const isUsed = (col: number) => {
    for (let row = start.row; row <= end.row; row++) {
      budget.step();
      if (hasValue(sheet, row, col)) return true;
    }
    return false;
  };
  const found: number[] = [];
  // A gap or the edge of the grid ends only the search on its side; the other side is still
  // searched.
  for (const direction of [-1, 1])
    for (let distance = 1; distance <= mostBeside; distance++) {
      const col = start.col + direction * distance;
      if (col < 0 || col > lastGridColumn || !isUsed(col)) break;
      found.push(col);
    }
  // The left side is found from the output outwards. For output D the order C, B, E becomes B, C,
  // E, on which the places in the pattern rely.
  return found.sort((one, other) => one - other);
}

// --- What the cells hold ----------------------------------------------------------

type Row = {
  address: string; // of the output cell
  fields: string[];
  output?: string; // of an example
  isNumber?: boolean;
  format?: CellFormat;
};

type Example = Row & FlashFillExample;

/**
 * Only undefined marks a blank row. An output that is shown as empty text is still an example.
 */
function isExample(row: Row): row is Example {
  return row.output !== undefined;
}

type CellText = (row: number, col: number) => string;

function readRows(
  sheet: WorksheetModel,
  { end }: CellRectangle,
  { sources, firstRow, textOf }: { sources: number[]; firstRow: number; textOf: CellText },
): Row[] {
  const rows: Row[] = [];
  for (let row = firstRow; row <= end.row; row++) {
    const address = cellName(row, end.col);
    const fields = sources.map((col) => textOf(row, col));
    const cell: WorksheetCell | undefined = sheet.cells[address];
    // Must come before the test for blank cells, since a formula would otherwise pass as a typed
    // example.
    if (cell?.formula)
      throw new Error(
        `Flash Fill output contains a formula at ${address}. Choose an output column with typed examples.`,
      );
    if (!hasValue(sheet, row, end.col)) {
      rows.push({ address, fields });
      continue;
    }
    const { value, type, format } = cell;
    const isNumber = typeof value === "number" || type === "number";
    // Numbers are taken without their format: 1234.5 shown as 1,234.50 is learned as "1234.5", a
    // text that can be turned back into a number.
    const output = isNumber ? String(value) : textOf(row, end.col);
    rows.push({ address, fields, output, isNumber, format });
  }
  return rows;
}

/** Reads cells as they are shown. */
function cellReader(
  model: WorkbookModel,
  sheet: WorksheetModel,
  budget: FlashFillBudget,
): CellText {
  // Made once for all cells that the reader is asked for, rather than for each formula.
  const engine = createWorksheetEngine(model, sheet.name);
  const date1904 = model.date1904 === true;

  function shownText(address: string): string {
    const cell: WorksheetCell | undefined = sheet.cells[address];
    if (!cell) return "";
    const { value, type, formula, format } = cell;
    const result = formula ? engine.evaluateResult(formula, address) : undefined;
    // For a formula only the fresh result decides, not the type stored with the cell.
    if (result ? result.error : type === "error")
      throw new Error(`Flash Fill source contains a worksheet error at ${address}.`);
    if (!result) return formatCellValue(value, format, { date1904, type });
    // A result of several values is joined by commas: 1 and 2 read as "1,2".
    const shown = Array.isArray(result.value) ? String(result.value) : result.value;
    return formatCellValue(shown, format, { date1904 });
  }

  // Every reading costs one step and the length of its text, so long texts can exhaust the budget
  // as well as many cells.
  return (row, col) => {
    budget.step();
    const text = shownText(cellName(row, col));
    budget.text(text.length);
    return text;
  };
}

// --- What is written -----------------------------------------------------------------

/** Slices may cut a character in two. Halves can't be saved. */
function wholeCharacters(text: string): string {
  // With the u flag a complete pair is read as one character and doesn't match, so only single
  // halves are removed.
  return text.replace(/\p{Surrogate}/gu, "");
}

/** Here too a number is written as people type it, but an exponent may follow. */
const numberText = /^[+-]?(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+)(?:e[+-]?[0-9]+)?$/i;

/**
 * The pattern comes first because Number alone would also accept texts such as "0x10". "007"
 * becomes 7, while "1e999" is infinite and stays a text.
 */
function numberOrText(text: string): string | number {
  const number = numberText.test(text) ? Number(text) : NaN;
  return Number.isFinite(number) ? number : text;
}
