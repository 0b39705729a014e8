// An area of a worksheet, from its top-left to its bottom-right cell. None of its cells is
// calculated before somebody looks at it, so that a formula may look up what stands beside it.

import type { CellPosition, CellRectangle } from "../formula/cell-address";
import { cellName, isOnGrid } from "../formula/cell-address";
import { columnNames, eachCell, rangeCells } from "../formula/cell-area";
import { refuse, tooManyCells } from "../formula/refusal";
import type { CellList, OperandResult, ReferenceData, ScalarValue } from "../formula/types";
import { failWith } from "../formula/values/worksheet-errors";
import { rowPassesFilter } from "../workbook/rules/filter";
import { callsSubtotal } from "../functions/numbers/subtotal-function";
import { isBlankCell } from "./cell-content";
import type { SheetEngine } from "./sheet-engine";

const mostCells = 100_000; // in one area

/** Smaller areas are read sooner than they are found again. */
const fewestShared = 16;

const blankCell: OperandResult = { value: "", blank: true, reference: true };

export class SheetArea implements ReferenceData {
  readonly start: CellPosition;
  readonly end: CellPosition;
  #list: CellList | undefined;
  #fromEnd: CellList | undefined;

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
    return (this.#list ??= this.#read((addresses) => this.#operands(addresses)));
  }

  get fromEnd(): CellList {
    return (this.#fromEnd ??= this.#read((addresses) => this.#operands(addresses).reverse(), {
      isFromEnd: true,
    }));
  }

  #operands(addresses: readonly string[]): OperandResult[] {
    return addresses.map((address) => this.engine.cellOperand(address));
  }

  /** The same with blank cells for those that a filter hides or that are subtotals themselves. */
  shownCells(): CellList {
    const { engine } = this;
    const { sheet } = engine;
    const valueOf = (address: string) => {
      const { error, value } = engine.cellOperand(address);
      return error ?? value;
    };
    const isSubtotal = (address: string) => callsSubtotal(sheet.cells[address]?.formula ?? "");
    return this.#read(
      (addresses, row) => {
        if (!rowPassesFilter(sheet, row, valueOf)) return addresses.map(() => blankCell);
        return addresses.map((address) =>
          isSubtotal(address) ? blankCell : engine.cellOperand(address),
        );
      },
      { kind: "shown" },
    );
  }

  #read(
    read: (addresses: string[], row: number) => OperandResult[],
    way: { kind?: string; isFromEnd?: boolean } = {},
  ): CellList {
    const { engine, start, end } = this;
    const { order } = engine.calculator;
    const count = rangeCells(this);
    const height = end.row - start.row + 1;
    const columns = columnNames(start.col, end.col);
    const readRow = (at: number) => {
      const row = way.isFromEnd ? end.row - at : start.row + at;
      return read(
        columns.map((column) => column + (row + 1)),
        row,
      );
    };
    let items: OperandResult[] = [];
    if (count >= fewestShared) {
      const known = order.readTogether(engine.sheetKey, this, readRow, way);
      if (known.count === count) return known;
      items = known.items.slice(0, known.count);
    }
    for (let row = items.length / columns.length; row < height; row++)
      for (const item of readRow(row)) items.push(this.#paid(item));
    return { items, count, isFromEnd: way.isFromEnd ?? false };
  }

  /** The values row by row. Fails with the first error among them. */
  get values(): ScalarValue[][] {
    const rows: ScalarValue[][] = [];
    for (let { row } = this.start; row <= this.end.row; row++)
      rows.push(eachCell(this.#rowArea(row), (address) => this.engine.cellValue(address)));
    return rows;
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
