// Builds a summary sheet: the rows of a range grouped by one column, with another
// one summed up, counted or averaged. The sheet is made of ordinary cells and keeps
// where it came from, so that it can be made again.

import { userLanguage } from "../../core/model/user-language";
import { nameKey } from "../../formula/identifiers";
import type { FormulaValue } from "../../formula/types";
import { sumOf } from "../../formula/values/sums";
import type { PivotAggregate } from "../model/analysis";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../model/workbook-model";
import { type RangeRows, rangeRows } from "./range-rows";
import { valueNames, valueText } from "./value-text";

type PivotOptions = {
  rowField?: number; // columns of the range, counted from 0
  valueField?: number;
  aggregate?: PivotAggregate;
  name?: string; // of the new worksheet
};

/** What is counted or calculated of one group: numbers, unless they are only counted. */
type Entries = FormulaValue[];

const longestSheetName = 31;

/** Gives the workbook with the summary as its last worksheet, which is not validated yet. */
export function pivotSummary(
  model: WorkbookModel,
  sheetIndex: number,
  ref: string,
  { rowField = 0, valueField = 1, aggregate = "sum", name = "Pivot summary" }: PivotOptions = {},
): WorkbookModel {
  if (
    !Object.hasOwn(reductions, aggregate) ||
    !Number.isInteger(rowField) ||
    !Number.isInteger(valueField)
  )
    throw new Error("Choose a pivot summary operation.");
  const [headings = [], ...rows] = rangeRows(model, sheetIndex, ref);
  if (!headings[rowField] || !headings[valueField] || rowField === valueField)
    throw new Error("Choose different row and value columns.");

  const nameOf = valueNames(model, sheetIndex, ref);
  const groups = groupedEntries(rows, rowField, valueField, aggregate);
  const names = new Map(
    rows.map((row, at) => [valueText(row[rowField]), nameOf(row[rowField], at + 1, rowField)]),
  );
  const cells = summaryCells(groups, names, aggregate, [
    nameOf(headings[rowField], 0, rowField),
    `${aggregate} of ${nameOf(headings[valueField], 0, valueField)}`,
  ]);
  if (!isFreeSheetName(name, model)) throw new Error("Use a unique summary worksheet name.");
  const summary: WorksheetModel = {
    name,
    cells,
    columnWidths: { A: 28, B: 22 },
    merges: [],
    freezeTopRow: true,
    pivotSource: { sheet: model.sheets[sheetIndex]!.name, ref, rowField, valueField, aggregate },
  };
  return { ...model, sheets: [...model.sheets, summary] };
}

/** The groups in the order in which they first appear. */
function groupedEntries(
  rows: RangeRows,
  rowField: number,
  valueField: number,
  aggregate: PivotAggregate,
): Map<string, Entries> {
  const groups = new Map<string, Entries>();
  for (const row of rows) {
    const label = valueText(row[rowField]);
    let entries = groups.get(label);
    if (!entries) groups.set(label, (entries = []));
    const value = row[valueField]!;
    if (value === "") continue;
    if (aggregate !== "count" && !Number.isFinite(value))
      throw new Error("Numeric summaries require numeric source values.");
    entries.push(value);
  }
  return groups;
}

const sum = (entries: Entries) => sumOf(entries as number[]);

/** An empty group gives 0, whatever is asked of it. */
const reductions: Record<PivotAggregate, (entries: Entries) => number> = {
  sum,
  count: (entries) => entries.length,
  average: (entries) => (entries.length > 0 ? sum(entries) / entries.length : 0),
  min: (entries) => extreme(entries, Math.min),
  max: (entries) => extreme(entries, Math.max),
};

function extreme(entries: Entries, choose: (one: number, other: number) => number): number {
  if (entries.length === 0) return 0;
  return (entries as number[]).reduce((found, entry) => choose(found, entry));
}

/**
 * Groups stand in the order of their labels and under their names, so that dates keep
 * theirs. The total runs over all entries: the grand average is no average of averages.
 */
function summaryCells(
  groups: Map<string, Entries>,
  names: ReadonlyMap<string, string>,
  aggregate: PivotAggregate,
  [rowHeading, valueHeading]: [string, string],
): Record<string, WorksheetCell> {
  const reduce = reductions[aggregate];
  const cells: Record<string, WorksheetCell> = {
    A1: { value: rowHeading, type: "text", format: { bold: true } },
    B1: { value: valueHeading, type: "text", format: { bold: true } },
  };
  const { compare } = new Intl.Collator(userLanguage);
  let row = 2;
  for (const [label, entries] of [...groups].sort(([one], [other]) => compare(one, other))) {
    cells[`A${row}`] = { value: names.get(label)!, type: "text" };
    cells[`B${row}`] = { value: reduce(entries), type: "number" };
    row += 1;
  }
  cells[`A${row}`] = { value: "Grand total", type: "text", format: { bold: true } };
  const total = reduce([...groups.values()].flat());
  cells[`B${row}`] = { value: total, type: "number", format: { bold: true } };
  return cells;
}

function isFreeSheetName(name: unknown, { sheets }: WorkbookModel): boolean {
  return (
    typeof name === "string" &&
    name !== "" &&
    name.length <= longestSheetName &&
    !sheets.some((sheet) => nameKey(sheet.name) === nameKey(name))
  );
}
