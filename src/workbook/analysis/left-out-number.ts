// Whoever adds a number to a list takes it for a part of its total and its chart. It isn't if their range
// ends before: between the list and its total, right below the heading, right below a table or chart, and
// right below a list whose total stands elsewhere.

import { areaOf, areasRead } from "../../calculation/areas-read";
import { holdsNumber, isBlankCell } from "../../calculation/cell-content";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { entryNames } from "../../core/model/entry-names";
import {
  cellName,
  type CellPosition,
  type CellRectangle,
  dataRange,
  parseCellRef,
} from "../../formula/cell-address";
import { addresses, isWithin, rangeCells, rangeSize } from "../../formula/cell-area";
import { isSameName } from "../../formula/identifiers";
import type { ReferenceLocation, WorksheetEngine } from "../../formula/types";
import { sheetPrefix } from "../../functions/lookup/address-function";
import { isDateNumberFormat, isPercentFormat } from "../formats/number-format";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../model/workbook-model";
import { totalsIn } from "./totals-in-formula";

/** The totals that miss the number in this cell. None where any formula reads it. */
export function totalsWithout(model: WorkbookModel, sheetIndex: number, address: string): string[] {
  const sheet = model.sheets[sheetIndex]!;
  const lists = new AddedLists(model, sheet);
  const place = parseCellRef(address)!;
  const totals = lists.totalsWithout(place);
  if (totals.length === 0) return [];
  // Where the number beside it is left out as well, that was told, or their line is none of the list.
  const isInRow = totals[0]!.sheet === sheet && totals[0]!.place.row === place.row;
  const beside = isInRow ? { ...place, row: place.row - 1 } : { ...place, col: place.col - 1 };
  if (lists.totalsWithout(beside).length > 0) return [];
  return totals.map(
    (total) => (total.sheet === sheet ? "" : sheetPrefix(total.sheet.name)) + total.address,
  );
}

/** The charts that end right above the line of this number, which is told at its first number. */
export function chartsWithout(model: WorkbookModel, sheetIndex: number, address: string): string[] {
  const sheet = model.sheets[sheetIndex]!;
  const place = parseCellRef(address)!;
  const charts = (sheet.charts ?? []).filter(({ ref }) => {
    const { start, end } = dataRange(ref);
    if (place.row !== end.row + 1 || place.col <= start.col || place.col > end.col) return false;
    const isFirst = place.col === start.col + 1;
    return isFirst || !isNumber(cellAt(sheet, { ...place, col: place.col - 1 }));
  });
  return charts.map(({ name }) => name);
}

type FormulaCell = {
  sheet: WorksheetModel;
  address: string;
  place: CellPosition;
  formula: string;
};

/** The lists of one worksheet that formulas add up. */
class AddedLists {
  readonly #engine: WorksheetEngine;
  readonly #formulas: readonly FormulaCell[];

  constructor(
    model: WorkbookModel,
    private readonly sheet: WorksheetModel,
  ) {
    this.#engine = createWorksheetEngine(model, sheet.name);
    this.#formulas = model.sheets.flatMap((sheet) =>
      entryNames(sheet.cells).flatMap((address) => {
        const { formula } = sheet.cells[address]!;
        return formula ? { sheet, address, place: parseCellRef(address)!, formula } : [];
      }),
    );
  }

  /** Only formulas that may miss the number are read: there may be thousands. */
  totalsWithout(place: CellPosition): FormulaCell[] {
    const { sheet } = this;
    if (!isNumber(cellAt(sheet, place))) return [];
    const above = cellName(place.row - 1, place.col);
    const isBelowHeading = sheet.cells[above]?.type === "text";
    const endsAbove = new RegExp(`:${above.replace(/[A-Z]+/, "\\$?$&\\$?")}\\b`, "i");
    const isBelowTable = (sheet.tables ?? []).some(({ ref }) => {
      const { start, end } = dataRange(ref);
      return place.row === end.row + 1 && place.col >= start.col && place.col <= end.col;
    });
    const continues = (list: CellRectangle) =>
      (isBelowHeading && isRightAbove(place, list)) || (isBelowTable && isRightBelow(place, list));
    const totals = this.#formulas.filter((total) => {
      const isInLine =
        total.sheet === sheet && (total.place.row === place.row || total.place.col === place.col);
      const isElsewhere = !isInLine && endsAbove.test(total.formula);
      if (!isInLine && !isBelowHeading && !isBelowTable && !isElsewhere) return false;
      return this.#listsOf(total).some(
        (list) =>
          isLike(sheet, place, list.end) &&
          (continues(list) ||
            (isInLine && this.#isBetween(place, list, total)) ||
            (isElsewhere && isRightBelow(place, list) && this.#isWholeList(list, total))),
      );
    });
    return totals.length > 0 && !this.#isRead(place) ? totals : [];
  }

  /** Those in one column or row. */
  #listsOf({ sheet, address, formula }: FormulaCell): CellRectangle[] {
    const engine = this.#engine.forSheet(sheet.name);
    return totalsIn(formula)
      .flatMap(({ numbers }) => numbers.flatMap((cells) => areaOf(engine, address, cells) ?? []))
      .filter((area) => this.#isHere(area) && isLine(area) && rangeCells(area) > 1);
  }

  #areasOf({ sheet, address, formula }: FormulaCell): CellRectangle[] {
    const areas = areasRead(this.#engine.forSheet(sheet.name), address, formula);
    return areas.filter((area) => this.#isHere(area));
  }

  #isHere({ sheet }: ReferenceLocation): boolean {
    return isSameName(sheet, this.sheet.name);
  }

  #isRead(place: CellPosition): boolean {
    return this.#formulas.some((each) => this.#areasOf(each).some((area) => isWithin(area, place)));
  }

  /** Balances and averages that go along with a list have a formula for each of its lines. */
  #isWholeList({ start, end }: CellRectangle, { sheet, place }: FormulaCell): boolean {
    const isFromTop = !isNumber(cellAt(this.sheet, { ...start, row: start.row - 1 }));
    return isFromTop && (sheet !== this.sheet || place.row !== end.row);
  }

  /**
   * The list and its total stand in one line, and nothing else begins in between. Whoever adds up
   * several lists leaves out what stands beside them, such as the sums of quarters.
   */
  #isBetween(place: CellPosition, { start, end }: CellRectangle, total: FormulaCell): boolean {
    return (
      isLine({ start, end: total.place }) &&
      isWithin({ start: end, end: total.place }, place) &&
      this.#listsOf(total).length === 1 &&
      [...addresses({ start: end, end: place })].slice(1, -1).every((address) => {
        const cell = this.sheet.cells[address];
        return isBlankCell(cell) || (isNumber(cell) && !this.#isRead(parseCellRef(address)!));
      })
    );
  }
}

function cellAt({ cells }: WorksheetModel, { row, col }: CellPosition): WorksheetCell | undefined {
  return cells[cellName(row, col)];
}

function isNumber(cell: WorksheetCell | undefined): boolean {
  return cell !== undefined && !cell.formula && holdsNumber(cell);
}

/** A day or a rate among amounts is none of them. */
function isLike(sheet: WorksheetModel, one: CellPosition, other: CellPosition): boolean {
  const [format, otherFormat] = [one, other].map((place) => cellAt(sheet, place)?.format);
  return [isDateNumberFormat, isPercentFormat].every((is) => is(format) === is(otherFormat));
}

function isLine(area: CellRectangle): boolean {
  const { rows, columns } = rangeSize(area);
  return rows === 1 || columns === 1;
}

function isRightAbove({ row, col }: CellPosition, { start, end }: CellRectangle): boolean {
  return start.row === row + 1 && start.col === col && end.col === col;
}

function isRightBelow({ row, col }: CellPosition, { start, end }: CellRectangle): boolean {
  return end.row === row - 1 && start.col === col && end.col === col;
}
