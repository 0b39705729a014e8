// How formulas without a number format of their own show their results: like the cells that they
// read. 30 days after a date are a date, and a total of working hours are hours. Nothing of it is
// stored in the workbook, so it is right whatever becomes of those cells. In a workbook of another
// program, only formulas that were typed here do so: columns there may have no room for more than the
// plain numbers that it showed.

import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { CalculationBudget } from "../../formula/calculation-budget";
import { cellName, type CellRectangle, rectangleBetween } from "../../formula/cell-address";
import { addresses, rangeCells } from "../../formula/cell-area";
import { calculatedTree } from "../../formula/formula-tree";
import type { Argument, WorksheetEngine } from "../../formula/types";
import { isDateCode, isElapsedCode } from "../formats/date-code";
import { numberIn } from "../formats/format-cell-value";
import { formatFromCode, isTruthCode, numberFormatCode } from "../formats/number-format";
import type {
  CellFormat,
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../model/workbook-model";
import { findWorksheet } from "../names/find-name";
import { codeWithoutLoss } from "./code-without-loss";
import { type CodesOfCells, firstCode, type Line, resultCode } from "./result-code";

const general = "General";
const mostCells = 100; // of a range that are looked at: a list has one format
const mostWork = 500; // to find the cell whose value a formula gives; a quarter of a millisecond

/** Of formulas, by address. A number counts how often one was read while others were unknown. */
type Codes = Map<string, string | number>;

type FormulaCell = { sheet: WorksheetModel; address: string; formula: string };

/** For one model, which must not change meanwhile. */
export class ResultFormats {
  readonly #model: WorkbookModel;
  #calculated: WorksheetEngine | undefined;
  readonly #codes = new Map<WorksheetModel, Codes>();

  /** What a calculator of the model knows is not calculated again. */
  constructor(model: WorkbookModel, calculated?: WorksheetEngine) {
    this.#model = model;
    this.#calculated = calculated;
  }

  /** The look of a cell, with the number format by which it shows this value. */
  formatOf(sheet: WorksheetModel, address: string, value: unknown): CellFormat | undefined {
    const cell = sheet.cells[address];
    const format = cell?.format;
    const formula = this.#formulaLikeCells(cell);
    if (!formula || typeof value !== "number") return format;
    const code = codeWithoutLoss(this.#codeOf({ sheet, address, formula }), value);
    const isOutside = value < 0 && isDateCode(code) && !isElapsedCode(code); // no day is before zero
    return code === general || isOutside ? format : { ...format, ...formatFromCode(code) };
  }

  /** Whether numbers of this formula show with another format than General. */
  takesFormat(sheet: WorksheetModel, address: string): boolean {
    const formula = this.#formulaLikeCells(sheet.cells[address]);
    return !!formula && this.#codeOf({ sheet, address, formula }) !== general;
  }

  /** One that shows its result like the cells that it reads. */
  #formulaLikeCells({ formula, format, showsLikeCells }: WorksheetCell = {}): string | undefined {
    const isFree = formula && !format?.numberFormat;
    return isFree && (showsLikeCells || !this.#model.plainResults) ? formula : undefined;
  }

  /** A formula may read thousands of others in a row, so they are worked through as a list. */
  #codeOf(cell: FormulaCell): string {
    const waiting = [cell];
    for (let next = waiting.at(-1); next; next = waiting.at(-1)) {
      const codes = this.#codesOf(next.sheet);
      const known = codes.get(next.address) ?? 0;
      if (typeof known === "number") {
        const unknown: FormulaCell[] = [];
        // Most read one other formula, and that first: the rest of them is read once.
        const code = this.#codeFrom(next, unknown, known === 0 ? 1 : Infinity);
        // The third time, only a formula that reads itself is still unknown.
        const isDone = unknown.length === 0 || known === 2;
        codes.set(next.address, isDone ? code : known + 1);
        if (!isDone) {
          waiting.push(...unknown);
          continue;
        }
      }
      waiting.pop();
    }
    return this.#codesOf(cell.sheet).get(cell.address) as string;
  }

  #codesOf(sheet: WorksheetModel): Codes {
    let codes = this.#codes.get(sheet);
    if (!codes) this.#codes.set(sheet, (codes = new Map()));
    return codes;
  }

  /** Lists formulas whose codes must be known before, up to so many. */
  #codeFrom(place: FormulaCell, unknown: FormulaCell[], mostUnknown: number): string {
    /** Nothing where there is no number. */
    const codeAt = (sheet: WorksheetModel, address: string): string | undefined => {
      if (unknown.length === mostUnknown) return undefined;
      const cell = sheet.cells[address];
      if (cell?.format?.numberFormat) return codeOf(cell.format);
      const formula = this.#formulaLikeCells(cell);
      if (!formula)
        return numberIn(cell?.value ?? "", cell?.type) === undefined ? undefined : general;
      const known = this.#codesOf(sheet).get(address);
      if (typeof known === "string") return known;
      unknown.push({ sheet, address, formula });
      return undefined;
    };
    const codesOf: CodesOfCells = (reference, line) => {
      if (reference.kind === "cell" && reference.sheet === undefined) {
        const code = codeAt(place.sheet, cellName(reference.point.row, reference.point.col));
        return code ? [code] : [];
      }
      if (reference.kind === "call" && unknown.length > 0) return []; // it is asked again
      const found = this.#cellsOf(place, reference);
      if (!found) return [];
      const { sheet, area } = found;
      return codesIn(line ? lineOf(area, line) : area, (address) => codeAt(sheet, address));
    };
    try {
      return resultCode(calculatedTree(place.formula), codesOf);
    } catch {
      return general; // half a formula
    }
  }

  #cellsOf({ sheet, address }: FormulaCell, reference: Argument) {
    // Nearly all are such, and there may be thousands.
    if (reference.kind === "range" && reference.sheet === undefined)
      return { sheet, area: rectangleBetween(reference.first, reference.last) };
    try {
      this.#calculated ??= createWorksheetEngine(this.#model, sheet.name);
      const budget = new CalculationBudget(reference.kind === "call" ? { work: mostWork } : {});
      const after = this.#calculated;
      const engine = createWorksheetEngine(this.#model, sheet.name, { budget, after });
      const { sheet: name, ...area } = engine.referenceLocation(reference, address);
      return { sheet: findWorksheet(this.#model, name)!, area };
    } catch {
      return undefined; // no cells: a name may stand for a number
    }
  }
}

const codes = new WeakMap<CellFormat, string>(); // cells that look alike share their format

/** General where it isn't for numbers. */
function codeOf(format: CellFormat): string {
  let known = codes.get(format);
  if (known === undefined) {
    const code = numberFormatCode(format);
    known = code === "@" || isTruthCode(code) ? general : code;
    codes.set(format, known);
  }
  return known;
}

function lineOf({ start, end }: CellRectangle, line: Line): CellRectangle {
  if ("row" in line) {
    const row = start.row + line.row;
    return { start: { ...start, row }, end: { ...end, row } };
  }
  const col = start.col + line.column;
  return { start: { ...start, col }, end: { ...end, col } };
}

/** Of a long list, the first one: it has no other. */
function codesIn(
  area: CellRectangle,
  codeAt: (address: string) => string | undefined,
): Iterable<string> {
  const codes = firstCodes(area, codeAt);
  return rangeCells(area) > mostCells ? [firstCode(codes)] : codes;
}

function* firstCodes(area: CellRectangle, codeAt: (address: string) => string | undefined) {
  let looked = 0;
  for (const address of addresses(area)) {
    const code = codeAt(address);
    if (code) yield code;
    if (++looked === mostCells) return;
  }
}
