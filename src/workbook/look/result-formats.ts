// How formulas without a number format of their own show their results: like the cells that they
// read. 30 days after a date are a date, and a total of working hours are hours. Nothing of it is
// stored in the workbook, so it is right whatever becomes of those cells. In a workbook of another
// program, only formulas that were typed here do so: columns there may have no room for more than the
// plain numbers that it showed.

import { areaOf } from "../../calculation/areas-read";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { cellName, type CellRectangle, rectangleBetween } from "../../formula/cell-address";
import { eachCell } from "../../formula/cell-area";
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
import { type Look, resultCode, resultLooks } from "./result-code";

const general = "General";
const mostCells = 100; // of a range that are looked at: a list has one format

type Place = { sheet: WorksheetModel; address: string };

/** For one model, which must not change meanwhile. */
export class ResultFormats {
  readonly #model: WorkbookModel;
  readonly #engine: WorksheetEngine; // finds what names stand for, and which cell holds a result
  readonly #codes = new Map<WorksheetModel, Map<string, string>>(); // of formulas, by address

  /** What a calculator of the model knows is not calculated again. */
  constructor(model: WorkbookModel, after?: WorksheetEngine) {
    this.#model = model;
    this.#engine = createWorksheetEngine(model, model.sheets[0]!.name, { after });
  }

  /** The look of a cell, with the number format by which it shows this value. */
  formatOf(sheet: WorksheetModel, address: string, value: unknown): CellFormat | undefined {
    const { format } = sheet.cells[address] ?? {};
    if (typeof value !== "number" || !this.takesFormat(sheet, address)) return format;
    const code = codeWithoutLoss(this.#codeOf({ sheet, address }), value);
    const isOutside = value < 0 && isDateCode(code) && !isElapsedCode(code); // no day is before zero
    return isOutside ? format : { ...format, ...formatFromCode(code) };
  }

  /** Whether numbers of this formula show with another format than General. */
  takesFormat(sheet: WorksheetModel, address: string): boolean {
    const isLikeCells = this.#showsLikeCells(sheet.cells[address]);
    return isLikeCells && this.#codeOf({ sheet, address }) !== general;
  }

  #showsLikeCells({ formula, format, showsLikeCells }: WorksheetCell = {}): boolean {
    const isFree = Boolean(formula) && !format?.numberFormat;
    return isFree && (showsLikeCells === true || !this.#model.plainResults);
  }

  /** A formula may read thousands of others in a row, so they are worked through as a list. */
  #codeOf(cell: Place): string {
    const known = this.#codesOf(cell.sheet).get(cell.address);
    if (known !== undefined) return known;
    const waiting = [cell];
    for (let next = waiting.at(-1); next; next = waiting.at(-1)) {
      const codes = this.#codesOf(next.sheet);
      codes.set(next.address, general); // what it finds if it reads itself
      const [code, unknown] = this.#readCode(next);
      if (unknown) waiting.push(unknown);
      else codes.set(waiting.pop()!.address, code);
    }
    return this.#codeOf(cell);
  }

  #codesOf(sheet: WorksheetModel): Map<string, string> {
    let codes = this.#codes.get(sheet);
    if (!codes) this.#codes.set(sheet, (codes = new Map()));
    return codes;
  }

  /** With the first formula that must be read before, if there is one. */
  #readCode(place: Place): [code: string, unread?: Place] {
    let unread: Place | undefined;
    const looksOf = (cells: Argument) => {
      const looks: Look[] = [];
      if (unread) return looks;
      const { sheet, addresses } = this.#cellsIn(cells, place);
      for (const address of addresses) {
        const code = this.#codeIn(sheet, address);
        if (code === null) {
          unread = { sheet, address };
          break;
        }
        if (code && !looks.some((look) => look.code === code)) looks.push({ code, cells });
      }
      return looks;
    };
    try {
      const { formula = "" } = place.sheet.cells[place.address]!;
      const looks = resultLooks(calculatedTree(formula), looksOf);
      if (unread) return [general, unread];
      return [resultCode(looks, (look) => this.#holdsResult(look, place))];
    } catch {
      return [general]; // half a formula
    }
  }

  #holdsResult({ code, cells }: Look, place: Place): boolean {
    if (!cells) return false;
    const result = this.#valueOf(place);
    const { sheet, addresses } = this.#cellsIn(cells, place);
    return addresses.some(
      (address) =>
        this.#codeIn(sheet, address) === code && this.#valueOf({ sheet, address }) === result,
    );
  }

  /** Nothing where there is no number, and null for a formula that hasn't been read. */
  #codeIn(sheet: WorksheetModel, address: string): string | undefined | null {
    const cell = sheet.cells[address];
    if (cell?.format?.numberFormat) return codeOf(cell.format);
    if (this.#showsLikeCells(cell)) return this.#codesOf(sheet).get(address) ?? null;
    return numberIn(cell?.value ?? "", cell?.type) === undefined ? undefined : general;
  }

  #valueOf({ sheet, address }: Place): unknown {
    const { formula, value = "", type } = sheet.cells[address]!;
    if (!formula) return numberIn(value, type);
    try {
      return this.#engine.forSheet(sheet.name).evaluate(formula, address);
    } catch {
      return undefined; // it would take too long
    }
  }

  /** The first ones. */
  #cellsIn(reference: Argument, { sheet, address }: Place) {
    // Nearly all are such, and there may be thousands.
    if (reference.kind === "cell" && reference.sheet === undefined)
      return { sheet, addresses: [cellName(reference.point.row, reference.point.col)] };
    if (reference.kind === "range" && reference.sheet === undefined)
      return { sheet, addresses: firstCells(rectangleBetween(reference.first, reference.last)) };
    const area = areaOf(this.#engine.forSheet(sheet.name), address, reference);
    if (!area) return { sheet, addresses: [] }; // a name may stand for a number
    return { sheet: findWorksheet(this.#model, area.sheet)!, addresses: firstCells(area) };
  }
}

function firstCells({ start, end }: CellRectangle): string[] {
  const col = Math.min(end.col, start.col + mostCells - 1);
  const rows = Math.ceil(mostCells / (col - start.col + 1));
  const last = { row: Math.min(end.row, start.row + rows - 1), col };
  return eachCell({ start, end: last }, (address) => address);
}

const codes = new WeakMap<CellFormat, string>(); // cells that look alike share their format

/** The empty text where it isn't for numbers. */
function codeOf(format: CellFormat): string {
  let code = codes.get(format);
  if (code !== undefined) return code;
  code = numberFormatCode(format);
  if (code === "@" || isTruthCode(code)) code = "";
  codes.set(format, code);
  return code;
}
