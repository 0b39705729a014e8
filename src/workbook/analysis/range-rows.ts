// Reads the values of a range, its formulas calculated. Tables, charts and summaries
// all see their cells through this. A read is bounded: by the size of the range, and
// by the budget of one calculation.

import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { isCalculationLimit } from "../../formula/calculation-budget";
import { type CellRectangle, cellName, dataRange } from "../../formula/cell-address";
import { areaText, rangeCells, rangeSize } from "../../formula/cell-area";
import type { FormulaValue, WorksheetEngine } from "../../formula/types";
import { isWorksheetErrorText } from "../../formula/values/worksheet-errors";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";

const mostColumns = 50;
const mostCells = 20_000;

/** From top to bottom and left to right. Empty cells give the empty text, errors their own text. */
export type RangeRows = FormulaValue[][];

export function rangeRows(model: WorkbookModel, sheetIndex: number, ref: string): RangeRows {
  return new RangeReader(model).read(sheetIndex, ref);
}

/** The first row alone, which is faster. Fails for ranges that can't be read as a whole. */
export function rangeHeadings(model: WorkbookModel, sheetIndex: number, ref: string) {
  const { start, end } = readableRange(ref);
  const headings = areaText({ start, end: { ...end, row: start.row } });
  return rangeRows(model, sheetIndex, headings)[0]!;
}

/**
 * Reads many ranges of a workbook that does not change meanwhile. No formula is
 * calculated twice, and yet each read may cost as much as if it were the only one.
 */
export class RangeReader {
  readonly #model: WorkbookModel;
  #calculator: WorksheetEngine | undefined;
  #results = new Map<WorksheetModel, FormulaResults>();

  /** `calculator` may be one that has calculated this very model. */
  constructor(model: WorkbookModel, calculator?: WorksheetEngine) {
    this.#model = model;
    this.#calculator = calculator;
  }

  /** Holds all results so far, for calculations that go on from here. */
  get calculator(): WorksheetEngine | undefined {
    return this.#calculator;
  }

  read(sheetIndex: number, ref: string): RangeRows {
    const sheet = this.#model.sheets[sheetIndex];
    if (!sheet) throw new Error("Choose a worksheet.");
    const range = readableRange(ref);
    // What all reads cost together is never less than the cost of the latest. Only when
    // it is too much does that one have to show that it keeps within a budget alone.
    try {
      if (this.#calculator) return this.#rows(this.#calculator, sheet, range);
    } catch (failure) {
      if (!isCalculationLimit(failure)) throw failure;
    }
    const after = this.#calculator;
    this.#calculator = createWorksheetEngine(this.#model, sheet.name, { after });
    this.#results.clear();
    return this.#rows(this.#calculator, sheet, range);
  }

  #rows(calculator: WorksheetEngine, sheet: WorksheetModel, { start, end }: CellRectangle) {
    const engine = calculator.forSheet(sheet.name);
    const results: FormulaResults = this.#results.get(sheet) ?? new Map();
    this.#results.set(sheet, results);
    const rows: RangeRows = [];
    for (let row = start.row; row <= end.row; row++) {
      const values: FormulaValue[] = [];
      for (let col = start.col; col <= end.col; col++) {
        const address = cellName(row, col);
        const value = results.get(address) ?? valueOrError(engine, address);
        if (sheet.cells[address]?.formula) results.set(address, value);
        values.push(value);
      }
      rows.push(values);
    }
    return rows;
  }
}

/** Of the formulas that were read since the budget was new, by address. */
type FormulaResults = Map<string, FormulaValue>;

/** Fails for ranges that no table, chart or summary may have. */
export function readableRange(ref: unknown): CellRectangle {
  const range = dataRange(typeof ref === "string" ? ref : "");
  if (rangeSize(range).columns > mostColumns || rangeCells(range) > mostCells)
    throw new Error("Choose a range of up to 50 columns and 20,000 cells.");
  return range;
}

function valueOrError(engine: WorksheetEngine, address: string): FormulaValue {
  try {
    return engine.getCellValue(address);
  } catch (failure) {
    const text = (failure as Error).message;
    if (isErrorText(text)) return text;
    throw failure;
  }
}

/** A formula that was left half-typed gives "#ERROR!", which is no reason to refuse a workbook. */
export function isErrorText(value: unknown): boolean {
  return isWorksheetErrorText(value) || value === "#ERROR!";
}
