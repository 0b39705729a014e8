// The print settings of a worksheet: fills in what a stored record leaves out and
// checks the whole. Everyone who prints, edits or writes settings reads them here.

import { rangeCells, rangeSize } from "../../formula/cell-area";
import { gridColumns, gridRows } from "../../core/model/cell-address";
import { findPaper } from "../../core/model/paper";
import { dataRange, getColIndex } from "../../formula/cell-address";
import { isIntegerWithin, isLine, isNumberWithin, isRecord } from "../model/checks";
import type { PrintScaling, StoredPrintSetup, WorksheetPrintSetup } from "../model/print-setup";

/**
 * A range has to keep both this limit and the next: 40 columns leave room for 2,500 rows.
 */
const mostAreaColumns = 40;
const mostAreaCells = 100_000;
const mostTitleRows = 20;
const mostTitleColumns = 10;
const mostBreaks = 100; // of rows, and again of columns
export const longestHeader = 200;

/**
 * Shared by every call. The lists and the scaling in here are never handed out, because
 * worksheetPrintSetup builds new ones for its result.
 */
const defaults: WorksheetPrintSetup = {
  paper: "Letter",
  landscape: false,
  top: 0.55,
  right: 0.45,
  bottom: 0.55,
  left: 0.45,
  header: "",
  footer: "",
  pageNumbers: true,
  gridlines: true,
  headings: false,
  horizontalCentered: false,
  verticalCentered: false,
  pageOrder: "downThenOver",
  area: "",
  repeatRows: "",
  repeatColumns: "",
  rowBreaks: [],
  columnBreaks: [],
  scaling: { mode: "fit", percent: 100, wide: 1, tall: 0 },
};

/**
 * The same members with unknown values, so that each must be checked before it is used as its real
 * type.
 */
type Unchecked = Record<keyof WorksheetPrintSetup, unknown>;

const switches = [
  "landscape",
  "pageNumbers",
  "gridlines",
  "headings",
  "horizontalCentered",
  "verticalCentered",
] as const;
const margins = ["top", "right", "bottom", "left"] as const;

/**
 * Gives a new, complete record, with page breaks in their order and each only once.
 * Members that it does not know stay. Without an argument these are the defaults.
 */
export function worksheetPrintSetup(stored: StoredPrintSetup = {}): WorksheetPrintSetup {
  if (!isRecord(stored)) throw new Error("Invalid worksheet print settings.");
  // Stored members win even when they are undefined, so only those that are absent get a default;
  // an explicit undefined fails its check.
  const setup: Unchecked = { ...defaults, ...stored };
  if (
    !findPaper(setup.paper) ||
    !switches.every((name) => typeof setup[name] === "boolean") ||
    !margins.every((name) => isNumberWithin(setup[name], 0.25, 2)) ||
    !isLine(setup.header, longestHeader) ||
    !isLine(setup.footer, longestHeader)
  )
    throw new Error("Choose valid paper, margins and header/footer text.");
  if (setup.pageOrder !== "downThenOver" && setup.pageOrder !== "overThenDown")
    throw new Error("Choose a valid worksheet page order.");
  // The two checks below take strings, whereas printTitleColumns tests the type itself.
  if (typeof setup.area !== "string" || typeof setup.repeatRows !== "string")
    throw new Error("Invalid print area or title rows.");
  checkArea(setup.area);
  checkTitleRows(setup.repeatRows);
  // Only the errors matter here; the text stays in the record and its indexes are dropped.
  printTitleColumns(setup.repeatColumns);
  // Unknown members come along with the spread. The three members after it must follow it, or the
  // unordered originals would replace them.
  return {
    ...(setup as WorksheetPrintSetup),
    rowBreaks: orderedRowBreaks(setup.rowBreaks),
    columnBreaks: orderedColumnBreaks(setup.columnBreaks),
    scaling: completeScaling(setup.scaling),
  };
}

/** The index, from 0, of a column given in upper-case letters. */
export function printColumn(letters: unknown): number {
  if (typeof letters !== "string" || !/^[A-Z]{1,3}$/.test(letters))
    throw new Error("Use worksheet column letters, such as B or AA.");
  const index = getColIndex(letters);
  // Three letters can reach ZZZ, which the pattern lets through, so the index needs its own limit.
  if (index >= gridColumns) throw new Error("Print columns must be A through XFD.");
  return index;
}

/** The indexes, from 0, of the columns that a text such as "A:B" repeats on every page. */
export function printTitleColumns(text: unknown): number[] {
  if (typeof text !== "string") throw new Error("Invalid repeated print columns.");
  if (text === "") return [];
  const parts = text.split(":");
  if (parts.length > 2) throw new Error("Repeat consecutive columns, such as A:B.");
  const first = printColumn(parts[0]);
  // Uses || and not ??, because "C:" splits into "C" and an empty text, which should also repeat
  // the first column.
  const last = printColumn(parts[1] || parts[0]);
  // The difference is one less than the count: A:J gives 9 and passes, A:K gives 10 and fails.
  if (last < first || last - first >= mostTitleColumns)
    throw new Error("Repeat up to 10 consecutive columns.");
  // Both ends are included, so "B:D" gives 1, 2 and 3.
  return Array.from({ length: last - first + 1 }, (_, at) => first + at);
}

function checkArea(area: string) {
  if (area === "") return;
  const range = dataRange(area);
  if (rangeSize(range).columns > mostAreaColumns || rangeCells(range) > mostAreaCells)
    throw new Error("Choose a print area up to 40 columns and 100,000 cells.");
}

function checkTitleRows(text: string) {
  if (text === "") return;
  // One row or two joined by a colon, without leading zeros, so that row 0 cannot be written.
  const rows = /^([1-9][0-9]*)(?::([1-9][0-9]*))?$/.exec(text);
  const first = Number(rows?.[1]);
  const last = Number(rows?.[2] ?? first);
  // Without a match both numbers are NaN and every comparison is false, so only the test of rows
  // catches such a text. For "1:20" the difference is 19, which is the most allowed.
  if (!rows || last < first || last > gridRows || last - first >= mostTitleRows)
    throw new Error("Repeat up to 20 consecutive title rows, such as 1:2.");
}

function orderedRowBreaks(breaks: unknown): number[] {
  // The limit counts the breaks as stored, before repeated ones are dropped. An empty list passes.
  if (
    !Array.isArray(breaks) ||
    breaks.length > mostBreaks ||
    !breaks.every((row) => isIntegerWithin(row, 2, gridRows))
  )
    throw new Error("Use up to 100 page-break rows, starting from row 2.");
  // Without the comparison, sort would order the numbers as text and put 10 before 9.
  return [...new Set(breaks as number[])].sort((one, other) => one - other);
}

function orderedColumnBreaks(breaks: unknown): string[] {
  const sentence = "Use up to 100 page-break columns, starting from column B.";
  if (!Array.isArray(breaks) || breaks.length > mostBreaks) throw new Error(sentence);
  // From the letters to their index, which drops repeated columns and gives a number to sort by.
  // As text AA would come before B, but its index 26 puts it after C, which has 2.
  const places = new Map<string, number>();
  for (const letters of breaks) {
    const column = printColumn(letters);
    // Column A has no column before it, so no page can end there.
    if (column === 0) throw new Error(sentence);
    places.set(letters, column);
  }
  return [...places].sort(([, one], [, other]) => one - other).map(([letters]) => letters);
}

function completeScaling(scaling: unknown): PrintScaling {
  // The mode gets no default here: a worksheet without any scaling receives the whole default, but
  // a stored scaling must name its mode.
  const mode = isRecord(scaling) ? scaling.mode : undefined;
  if (mode !== "percent" && mode !== "fit")
    throw new Error("Choose percentage or fit-to-pages scaling.");
  // Fills in missing numbers, so a bare percent mode gets 100, 1 and 0. Unlike in the outer
  // record, unknown members are dropped, as the result is built from these four.
  const { percent, wide, tall } = { ...defaults.scaling, ...(scaling as PrintScaling) };
  if (!isIntegerWithin(percent, 10, 400)) throw new Error("Print scaling must be 10–400 percent.");
  // All numbers are checked in either mode, including those that the chosen mode does not need.
  if (!isIntegerWithin(wide, 0, 100) || !isIntegerWithin(tall, 0, 100))
    throw new Error("Fit to 0–100 pages wide/tall, using 0 for no limit.");
  return { mode, percent, wide, tall };
}
