// Reads the values of a range, its formulas calculated. Tables, charts and summaries
// all see their cells through this. A read is bounded: by the size of the range, and
// by the budget of one calculation.

import { createWorkbookEngine } from "../../formula/calculation/workbook-engine";
import { type CellRectangle, cellName, dataRange } from "../../formula/cell-address";
import type { FormulaValue, WorkbookEngine } from "../../formula/types";
import { isWorksheetErrorText } from "../../functions/worksheet-errors";
import type { WorkbookModel } from "../model/workbook-model";
import { rangeCells, rangeSize } from "../rules/rule-range";

const mostColumns = 50;
const mostCells = 20_000;

/** From top to bottom and left to right. Empty cells give the empty text, errors their own text. */
export type RangeRows = FormulaValue[][];

export type RangeReader = (sheetIndex: number, ref: string) => RangeRows;

export function rangeRows(model: WorkbookModel, sheetIndex: number, ref: string): RangeRows {
  return rangeReader(model)(sheetIndex, ref);
}

/**
 * Reads many ranges of a workbook that does not change meanwhile. Each read has a
 * budget of its own, but no formula is calculated twice.
 */
export function rangeReader(model: WorkbookModel): RangeReader {
  let before: WorkbookEngine | undefined;
  return (sheetIndex, ref) => {
    const sheet = model.sheets[sheetIndex];
    if (!sheet) throw new Error("Choose a worksheet.");
    const range = readableRange(ref);
    const engine = createWorkbookEngine(model.sheets, sheet.name, model, { after: before });
    before = engine;
    return readRows(engine, range);
  };
}

function readableRange(ref: unknown): CellRectangle {
  const range = dataRange(typeof ref === "string" ? ref : "");
  if (rangeSize(range).columns > mostColumns || rangeCells(range) > mostCells)
    throw new Error("Choose a range of up to 50 columns and 20,000 cells.");
  return range;
}

function readRows(engine: WorkbookEngine, { start, end }: CellRectangle): RangeRows {
  const rows: RangeRows = [];
  for (let row = start.row; row <= end.row; row++) {
    const values: FormulaValue[] = [];
    for (let col = start.col; col <= end.col; col++)
      values.push(valueOrError(engine, cellName(row, col)));
    rows.push(values);
  }
  return rows;
}

function valueOrError(engine: WorkbookEngine, address: string): FormulaValue {
  try {
    return engine.getCellValue(address);
  } catch (failure) {
    const text = (failure as Error).message;
    if (isWorksheetErrorText(text)) return text;
    throw failure;
  }
}
