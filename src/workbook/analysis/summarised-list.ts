// The list that a summary is made from, as it is now: people add lines below it, where its range
// doesn't reach. A total below it is none of them.

import { holdsNumber, isBlankCell } from "../../calculation/cell-content";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { type CellPosition, cellName, dataRange } from "../../formula/cell-address";
import { addresses, areaText } from "../../formula/cell-area";
import { calculatedTree } from "../../formula/formula-tree";
import { isSameName } from "../../formula/identifiers";
import { nodesOf } from "../../formula/tree-nodes";
import { isPlainReference, type WorksheetEngine } from "../../formula/types";
import type { PivotSource } from "../model/analysis";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";

/** Its range. Who chose a part of the list keeps that. */
export function summarisedRange(model: WorkbookModel, source: PivotSource): string {
  return source.isPart ? source.ref : rangeWithLinesBelow(model, source);
}

/** The range with the lines that follow it, up to an empty row, a total or a note. */
export function rangeWithLinesBelow(
  model: WorkbookModel,
  { sheet: name, ref, valueField }: PivotSource,
): string {
  const sheet = model.sheets.find((each) => each.name === name);
  if (!sheet) return ref;
  const { start, end } = dataRange(ref);
  const engine = createWorksheetEngine(model, name);
  const isFilled = (address: string) => !isBlankCell(sheet.cells[address]);
  let last = end.row;
  for (let row = last + 1; ; row++) {
    const line = { start: { row, col: start.col }, end: { row, col: end.col } };
    if (![...addresses(line)].some(isFilled)) break;
    const value = { row, col: start.col + valueField };
    if (!isFilled(cellName(value.row, value.col))) continue;
    if (!isEntry(engine, sheet, value)) break;
    last = row;
  }
  return last === end.row ? ref : areaText({ start, end: { ...end, row: last } });
}

/** A number that is typed, or calculated from its own line. */
function isEntry(
  engine: WorksheetEngine,
  sheet: WorksheetModel,
  { row, col }: CellPosition,
): boolean {
  const address = cellName(row, col);
  const cell = sheet.cells[address]!;
  if (!cell.formula) return holdsNumber(cell);
  try {
    return [...nodesOf(calculatedTree(cell.formula))]
      .filter(isPlainReference)
      .every((reference) => {
        const area = engine.referenceLocation(reference, address);
        const isInColumn = area.start.col <= col && area.end.col >= col;
        return !(isSameName(area.sheet, sheet.name) && isInColumn && area.start.row < row);
      });
  } catch {
    return false; // its own error tells why
  }
}
