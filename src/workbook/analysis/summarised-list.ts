// The list that a summary is made from, as it is now: people add lines below it, where its range
// doesn't reach. A total below it is none of them.

import { areasRead } from "../../calculation/areas-read";
import { isBlankCell } from "../../calculation/cell-content";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { cellName, dataRange, parseCellRef } from "../../formula/cell-address";
import { addresses, areaText } from "../../formula/cell-area";
import { isSameName } from "../../formula/identifiers";
import type { WorksheetEngine } from "../../formula/types";
import type { PivotSource } from "../model/analysis";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";

/** Its range. Who chose a part of the list keeps that. */
export function summarisedRange(model: WorkbookModel, source: PivotSource): string {
  return source.isPart ? source.ref : rangeWithLinesBelow(model, source);
}

/** The range with the lines that follow it, up to an empty row or a total. */
export function rangeWithLinesBelow(
  model: WorkbookModel,
  { sheet: name, ref, valueField }: PivotSource,
): string {
  const sheet = model.sheets.find((each) => each.name === name);
  if (!sheet) return ref;
  const { start, end } = dataRange(ref);
  const engine = createWorksheetEngine(model, name);
  let last = end.row;
  for (let row = last + 1; ; row++) {
    const line = { start: { row, col: start.col }, end: { row, col: end.col } };
    const filled = [...addresses(line)].filter((address) => !isBlankCell(sheet.cells[address]));
    if (filled.length === 0 || filled.some((address) => isTotal(engine, sheet, address))) break;
    // Notes stand below some lists.
    if (filled.includes(cellName(row, start.col + valueField))) last = row;
  }
  return last === end.row ? ref : areaText({ start, end: { ...end, row: last } });
}

/** It reads the lines above it. So do numbers such as MAX(A$2:A5)+1, but these stand in each line. */
function isTotal(engine: WorksheetEngine, sheet: WorksheetModel, address: string): boolean {
  const { row, col } = parseCellRef(address)!;
  const before = cellName(row - 1, col);
  return readsLinesAbove(engine, sheet, address) && !readsLinesAbove(engine, sheet, before);
}

/** A balance reads only one. */
function readsLinesAbove(
  engine: WorksheetEngine,
  { name, cells }: WorksheetModel,
  address: string,
): boolean {
  const { row, col } = parseCellRef(address)!;
  const above = areasRead(engine, address, cells[address]?.formula).filter(
    ({ sheet, start, end }) =>
      isSameName(sheet, name) && start.col <= col && end.col >= col && end.row < row,
  );
  return above.length > 1 || above.some(({ start, end }) => start.row < end.row);
}
