// Checks the tables and charts of a workbook. The first fault is thrown as a sentence for
// the user. What formulas give is no fault: it may change by itself, such as overnight.

import { areaText, eachCell, rangeSize, rangesOverlap } from "../../formula/cell-area";
import type { CellRectangle } from "../../formula/cell-address";
import { nameKey } from "../../formula/identifiers";
import type { FormulaValue } from "../../formula/types";
import { isRecord } from "../model/checks";
import type { WorksheetChart } from "../model/analysis";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";
import { isErrorText, RangeReader, rangeRows, readableRange } from "./range-rows";

const mostTables = 20; // on one worksheet
const mostCharts = 50; // in the workbook
const longestHeading = 255;
const longestTitle = 120;

const tableName = /^[a-z_][a-z0-9_]{0,63}$/i;
const addressLike = /^[a-z]{1,3}[0-9]+$/i;

type Unchecked = Record<string, unknown>;

/** The worksheets themselves must have been checked. */
export function validateAnalysis(model: WorkbookModel): void {
  const takenNames = workbookNameKeys(model);
  const reader = new RangeReader(model);
  let charts = 0;
  model.sheets.forEach((sheet, sheetIndex) => {
    checkTables(sheet, takenNames, (row) => reader.read(sheetIndex, areaText(row))[0]!);
    for (const chart of chartList(sheet)) {
      charts += 1;
      if (charts > mostCharts) throw new Error(chartSentence);
      checkChart(chart);
    }
  });
}

/** The names are checked later, so anything may stand there. */
function workbookNameKeys({ namedRanges }: { namedRanges?: unknown }): Set<string> {
  const entries = Array.isArray(namedRanges) ? namedRanges.filter(isRecord) : [];
  return new Set(entries.map(({ name }) => nameKey(String(name))));
}

// --- Tables -----------------------------------------------------------------

function checkTables(
  sheet: WorksheetModel,
  takenNames: Set<string>,
  readRow: (row: CellRectangle) => FormulaValue[],
) {
  const tables: unknown = "tables" in sheet ? sheet.tables : [];
  if (!Array.isArray(tables) || tables.length > mostTables)
    throw new Error("Use up to 20 tables per worksheet.");
  const ranges: CellRectangle[] = [];
  for (const table of tables as unknown[]) {
    const { name, ref } = isRecord(table) ? table : ({} as Unchecked);
    if (!isTableName(name) || takenNames.has(nameKey(name)))
      throw new Error("Use unique table names, beginning with a letter.");
    takenNames.add(nameKey(name));
    const range = readableRange(ref);
    if (rangeSize(range).rows < 2) throw new Error("A table needs a heading row and a data row.");
    if (ranges.some((other) => rangesOverlap(range, other)))
      throw new Error("Tables cannot overlap.");
    ranges.push(range);
    const row = { start: range.start, end: { ...range.end, row: range.start.row } };
    if (eachCell(row, (address) => sheet.cells[address]?.formula).some(Boolean))
      throw new Error("Table headings must be plain text.");
    checkHeadings(readRow(row));
  }
}

function isTableName(name: unknown): name is string {
  return typeof name === "string" && tableName.test(name) && !addressLike.test(name);
}

function checkHeadings(headings: FormulaValue[]) {
  const keys = headings.filter(isHeading).map(nameKey);
  if (keys.length < headings.length || new Set(keys).size < keys.length)
    throw new Error("Each table column needs a unique text heading.");
}

function isHeading(value: FormulaValue): value is string {
  return typeof value === "string" && value.length <= longestHeading && value.trim() !== "";
}

// --- Charts -----------------------------------------------------------------

const chartSentence = "Choose a column, line or pie chart and title.";
const chartTypes: readonly unknown[] = ["bar", "line", "pie"];

function chartList(sheet: WorksheetModel): unknown[] {
  const charts: unknown = "charts" in sheet ? sheet.charts : [];
  if (!Array.isArray(charts)) throw new Error("Invalid chart list.");
  return charts;
}

function checkChart(chart: unknown) {
  const { type, name, ref } = isRecord(chart) ? chart : ({} as Unchecked);
  const hasTitle = typeof name === "string" && name.trim() !== "" && name.length <= longestTitle;
  if (!chartTypes.includes(type) || !hasTitle) throw new Error(chartSentence);
  const { rows, columns } = rangeSize(readableRange(ref));
  if (rows < 2 || rows > 201 || columns < 2 || columns > 7)
    throw new Error("Chart 1–200 data rows with a label column and 1–6 value columns.");
  if (type === "pie" && columns !== 2)
    throw new Error("A pie chart uses one label and one value column.");
}

/** To be asked once, when a chart is made. Later it leaves gaps for what it can't draw. */
export function checkChartValues(
  model: WorkbookModel,
  sheetIndex: number,
  { type, ref }: Pick<WorksheetChart, "type" | "ref">,
): void {
  const rows = rangeRows(model, sheetIndex, ref);
  const values = rows.slice(1).flatMap((row) => row.slice(1));
  if (!values.every(isChartValue)) throw new Error("Chart values must be numbers.");
  if (type === "pie" && values.some((value) => typeof value === "number" && value < 0))
    throw new Error("Pie charts need non-negative values.");
}

/** Empty cells and errors are allowed: the chart leaves a gap. */
function isChartValue(value: FormulaValue): boolean {
  return value === "" || isErrorText(value) || Number.isFinite(value);
}
