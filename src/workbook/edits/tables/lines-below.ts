// A table takes in the lines that people add right below it. Only numbers and dates begin one: a note or
// a total stays outside.

import { dataRange } from "../../../formula/cell-address";
import { addresses, areaText, rangesOverlap } from "../../../formula/cell-area";
import type { WorksheetTable } from "../../model/analysis";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { withSheet } from "../with-sheet";

/** `entered` tells the cells that an edit writes. */
export function withLinesBelow(
  model: WorkbookModel,
  sheetIndex: number,
  entered: { has(address: string): boolean },
): WorkbookModel {
  const { tables = [] } = model.sheets[sheetIndex] ?? {};
  const at = tables.findIndex((table) => isContinued(model.sheets[sheetIndex]!, table, entered));
  if (at < 0) return model;
  const { start, end } = dataRange(tables[at]!.ref);
  const longer = { ...tables[at]!, ref: areaText({ start, end: { ...end, row: end.row + 1 } }) };
  const grown = withSheet(model, sheetIndex, (sheet) => ({
    ...sheet,
    tables: tables.with(at, longer),
  }));
  return withLinesBelow(grown, sheetIndex, entered); // several lines may be pasted
}

function isContinued(
  { cells, tables = [] }: WorksheetModel,
  { ref }: WorksheetTable,
  entered: { has(address: string): boolean },
): boolean {
  const { start, end } = dataRange(ref);
  const row = end.row + 1;
  const below = { start: { ...start, row }, end: { ...end, row } };
  const line = [...addresses(below)];
  return (
    line.some((address) => entered.has(address) && cells[address]?.type === "number") &&
    !line.some((address) => cells[address]?.formula) &&
    !tables.some((other) => rangesOverlap(below, dataRange(other.ref)))
  );
}
