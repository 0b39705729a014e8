// An area of a worksheet, from its top-left to its bottom-right cell. None of its cells is
// calculated before somebody looks at it, so that a formula may look up what stands beside it.

import type { CellPosition, CellRectangle } from "../formula/cell-address";
import { cellName, isOnGrid } from "../formula/cell-address";
import { addresses, columnNames, eachCell, rangeCells } from "../formula/cell-area";
import { refuse, tooManyCells } from "../formula/refusal";
import type {
  CellList,
  OperandResult,
  ReferenceData,
  ScalarValue,
  SubtotalCell,
} from "../formula/types";
import { failWith } from "../formula/values/worksheet-errors";
import { rowPassesFilter } from "../workbook/rules/filter";
import { isBlankCell } from "./cell-content";
import type { SheetEngine } from "./sheet-engine";

export const mostCells = 100_000; // in one area

/** Smaller areas are read sooner than they are found again. */
const fewestShared = 16;

export class SheetArea implements ReferenceData {
  readonly start: CellPosition;
  readonly end: CellPosition;
  #list: CellList | undefined;

  /** Refuses what lies outside the grid, and more cells than an area may have. */
  constructor(
    readonly engine: SheetEngine,
    { start, end }: CellRectangle,
  ) {
    if (!isOnGrid(start) || !isOnGrid(end)) failWith("#REF!");
    this.start = start;
    this.end = end;
    if (rangeCells(this) > mostCells) refuse(tooManyCells);
  }

  get #budget() {
    return this.engine.calculationBudget;
  }

  part(area: CellRectangle): SheetArea {
    return new SheetArea(this.engine, area);
  }

  cell({ row, col }: CellPosition): OperandResult {
    return this.#paid(this.engine.cellOperand(cellName(row, col)));
  }

  /** Whether it is a single cell with neither formula nor value. */
  get isBlank(): boolean {
    return rangeCells(this) === 1 && this.#isBlank(cellName(this.start.row, this.start.col));
  }

  get results(): readonly OperandResult[] {
    const { items, count, id } = this.list;
    return id === undefined ? items : items.slice(0, count);
  }

  get list(): CellList {
    return (this.#list ??= this.#read());
  }

  #read(): CellList {
    const { engine, start, end } = this;
    const { order } = engine.calculator;
    const count = rangeCells(this);
    const height = end.row - start.row + 1;
    const columns = columnNames(start.col, end.col);
    const readRow = (row: number) =>
      columns.map((column) => engine.cellOperand(column + (start.row + row + 1)));
    let items: OperandResult[] = [];
    const rows = count < fewestShared ? undefined : order.sharedRows(engine.sheetKey, this);
    if (rows) {
      const known = order.readRows(rows, height, readRow);
      if (known === height) return { items: rows.items, count, id: rows.nameOf(height) };
      items = rows.items.slice(0, known * columns.length);
    }
    for (let row = items.length / columns.length; row < height; row++)
      for (const item of readRow(row)) items.push(this.#paid(item));
    return { items, count };
  }

  /** The values row by row. Fails with the first error among them. */
  get values(): ScalarValue[][] {
    const rows: ScalarValue[][] = [];
    for (let { row } = this.start; row <= this.end.row; row++)
      rows.push(eachCell(this.#rowArea(row), (address) => this.engine.cellValue(address)));
    return rows;
  }

  /** The cells in rows that the worksheet's filter shows. */
  *shownCells(): Generator<SubtotalCell> {
    const { sheet } = this.engine;
    const filterValue = (address: string) => {
      const { error, value } = this.#paid(this.engine.cellOperand(address));
      return error ?? value;
    };
    for (let { row } = this.start; row <= this.end.row; row++) {
      this.#budget.charge();
      if (!rowPassesFilter(sheet, row, filterValue)) continue;
      for (const address of addresses(this.#rowArea(row)))
        yield {
          blank: this.#isBlank(address),
          formula: sheet.cells[address]?.formula || undefined,
          self: false,
          read: () => this.engine.cellValue(address),
        };
    }
  }

  #rowArea(row: number): CellRectangle {
    return { start: { row, col: this.start.col }, end: { row, col: this.end.col } };
  }

  #isBlank(address: string): boolean {
    return isBlankCell(this.engine.sheet.cells[address]);
  }

  #paid(item: OperandResult): OperandResult {
    this.#budget.charge();
    if (typeof item.value === "string") this.#budget.charge(item.value.length, "text");
    return item;
  }
}
