// The rows and cells of a worksheet part while it is saved. What is added may come in
// any order; it goes to its place in one go at the end, so that filling thousands of
// cells takes no longer for each than filling a few.

import { cellAddress } from "../../../core/model/cell-address";
import { NS } from "../../../core/office/office-xml";
import { addressedCells } from "../../../core/office/workbooks/sheet-cells";
import {
  attribute,
  child,
  childrenNamed,
  createElement,
  removeAttribute,
  setChildren,
  type XmlElement,
  type XmlNode,
} from "../../../core/office/xml/xml-tree";

export class SheetRows {
  readonly #data: XmlElement;
  readonly #cells: Map<string, XmlElement>;
  readonly #rows = new Map<number, XmlElement>();
  readonly #newRows: XmlElement[] = [];
  readonly #newCells = new Map<XmlElement, XmlElement[]>();

  constructor(worksheet: XmlElement) {
    const data = child(worksheet, NS.sheet, "sheetData");
    if (!data) throw new Error("Worksheet data is missing.");
    this.#data = data;
    // Cells without an address get the one under which they were imported.
    this.#cells = new Map(
      addressedCells(worksheet).map((cell) => [attribute(cell, "", "r"), cell]),
    );
    for (const row of childrenNamed(data, NS.sheet, "row")) this.#rows.set(rowNumber(row), row);
  }

  /** By address. */
  get cells(): ReadonlyMap<string, XmlElement> {
    return this.#cells;
  }

  row(number: number): XmlElement | undefined {
    return this.#rows.get(number);
  }

  addRow(number: number): XmlElement {
    const row = createElement(NS.sheet, "row", { r: number });
    this.#rows.set(number, row);
    this.#newRows.push(row);
    return row;
  }

  addCell(address: string): XmlElement {
    const number = cellAddress(address).row;
    const row = this.row(number) ?? this.addRow(number);
    const cell = createElement(NS.sheet, "c", { r: address });
    this.#cells.set(address, cell);
    const added = this.#newCells.get(row);
    if (added) added.push(cell);
    else this.#newCells.set(row, [cell]);
    return cell;
  }

  removeCells(isLeftOver: (address: string) => boolean): void {
    const removed = new Set<XmlNode>();
    for (const [address, cell] of this.#cells)
      if (isLeftOver(address)) {
        removed.add(cell);
        this.#cells.delete(address);
      }
    for (const row of this.#rows.values())
      if (row.children.some((cell) => removed.has(cell)))
        setChildren(
          row,
          row.children.filter((cell) => !removed.has(cell)),
        );
  }

  /** To be called once, when nothing more is added. */
  placeAdditions(): void {
    for (const [row, cells] of this.#newCells) {
      insertInOrder(row, cells, cellColumn);
      removeAttribute(row, "", "spans"); // names the first and last column that are in use
    }
    insertInOrder(this.#data, this.#newRows, rowNumber);
  }
}

const rowNumber = (row: XmlElement) => Number(attribute(row, "", "r"));
/** What follows the cells of a row stays behind them. */
const cellColumn = (cell: XmlElement) =>
  cell.local === "c" ? cellAddress(attribute(cell, "", "r")).col : Infinity;

/** Puts each new child before the first one whose number is greater. */
function insertInOrder(
  parent: XmlElement,
  added: readonly XmlElement[],
  numberOf: (element: XmlElement) => number,
): void {
  if (added.length === 0) return;
  const waiting = added
    .map((element) => ({ element, number: numberOf(element) }))
    .sort((one, other) => one.number - other.number);
  const merged: XmlNode[] = [];
  let next = 0;
  for (const present of parent.children) {
    if (present.kind === "element" && next < waiting.length) {
      const number = numberOf(present);
      while (next < waiting.length && waiting[next]!.number < number)
        merged.push(waiting[next++]!.element);
    }
    merged.push(present);
  }
  for (; next < waiting.length; next++) merged.push(waiting[next]!.element);
  setChildren(parent, merged);
}
