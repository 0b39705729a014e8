// Reads the cells of a worksheet of any program: their addresses, stored texts and
// types, without judging them.

import { cellAddress, columnLetters } from "../../model/cell-address";
import { strictWorksheetDate } from "../../model/strict-worksheet-date";
import { NS } from "../office-xml";
import { withoutEntities } from "../xml/plain-markup";
import {
  attribute,
  child,
  childrenNamed,
  givenAttribute,
  setAttribute,
  textContent,
  type XmlElement,
} from "../xml/xml-tree";
import { decodeWorksheetText } from "./worksheet-text";

/** What a cell refers to outside its worksheet. */
export type SheetContext = {
  strings: string[]; // the workbook's shared texts
  date1904: boolean;
};

export type StoredCell = {
  value: string;
  formula: string | null; // without "="
  type: "boolean" | "number" | "text";
};

/** The cells in their order, each with its address. */
export function addressedCells(worksheet: XmlElement): XmlElement[] {
  const cells: XmlElement[] = [];
  const order = new CellOrder();
  for (const row of childrenNamed(child(worksheet, NS.sheet, "sheetData"), NS.sheet, "row")) {
    order.enter(row);
    for (const cell of childrenNamed(row, NS.sheet, "c")) {
      order.addressOf(cell, row);
      cells.push(cell);
    }
  }
  return cells;
}

/**
 * Follows the cells of a worksheet. Rows and cells may leave out their address and then
 * follow the one before; they get it here, so that it can be relied on from now on.
 */
export class CellOrder {
  #row: XmlElement | undefined;
  #rowNumber = 0;
  #column = 0;

  /** To be called for each row, whether it has cells or not. */
  enter(row: XmlElement): void {
    if (row === this.#row) return;
    this.#row = row;
    if (attribute(row, "", "r") === "") setAttribute(row, "", "r", this.#rowNumber + 1);
    this.#rowNumber = Number(attribute(row, "", "r"));
    this.#column = 0;
  }

  addressOf(cell: XmlElement, row: XmlElement): string {
    this.enter(row);
    const address = attribute(cell, "", "r");
    if (address !== "") return this.pass(address, row);
    const next = columnLetters(++this.#column) + this.#rowNumber;
    setAttribute(cell, "", "r", next);
    return next;
  }

  /** Goes on behind a cell that has an address. */
  pass(address: string, row: XmlElement): string {
    this.enter(row);
    this.#column = columnOf(address) ?? this.#column + 1;
    return address;
  }
}

/** A broken address is for the caller to refuse; the count goes on. */
function columnOf(address: string): number | undefined {
  try {
    return cellAddress(address).col;
  } catch {
    return undefined;
  }
}

/** A cell as its markup states it. Where there is no element for a member, it is missing. */
export type CellMarkup = {
  style: string;
  type: string;
  formula?: string | undefined;
  isShared?: boolean; // the formula, or it stands for an array
  value?: string | undefined;
  inline?: XmlElement | undefined;
};

export function cellMarkup(cell: XmlElement): CellMarkup {
  const formula = child(cell, NS.sheet, "f");
  const value = child(cell, NS.sheet, "v");
  return {
    style: attribute(cell, "", "s"),
    type: attribute(cell, "", "t"),
    formula: formula && textContent(formula),
    isShared: givenAttribute(formula, "", "t") !== undefined,
    value: value && textContent(value),
    inline: child(cell, NS.sheet, "is"),
  };
}

const text = "([^<>\\r]*)";
const plainCell = new RegExp(
  `<c r="([A-Z]{1,3}[1-9][0-9]{0,6})"(?: s="([0-9]*)")?(?: t="([a-zA-Z]*)")?(?:/>|>` +
    `(?:<f(?: aca="[a-z]*")?>${text}</f>)?(?:<v>${text}</v>)?</c>)`,
  "y",
);

type PlainCell = { address: string; cell: CellMarkup; end: number };

/**
 * The cell at a place in the text of a worksheet, in the form that nearly all programs give
 * it: ten times as fast as by way of elements. Nothing for any other form.
 */
export function readPlainCell(worksheet: string, at: number): PlainCell | undefined {
  plainCell.lastIndex = at;
  const found = plainCell.exec(worksheet);
  if (!found) return undefined;
  const formula = found[4] && withoutEntities(found[4]);
  const value = found[5] && withoutEntities(found[5]);
  if ((found[4] && formula === undefined) || (found[5] && value === undefined)) return undefined;
  const cell = { style: found[2] ?? "", type: found[3] ?? "", formula, value };
  return { address: found[1]!, cell, end: plainCell.lastIndex };
}

export function storedCell(cell: XmlElement, context: SheetContext): StoredCell {
  return storedContent(cellMarkup(cell), context);
}

export function storedContent(cell: CellMarkup, context: SheetContext): StoredCell {
  const { value, type } = storedValue(cell, context);
  const { formula } = cell;
  return { value, formula: formula === undefined ? null : decodeWorksheetText(formula), type };
}

type StoredValue = Pick<StoredCell, "value" | "type">;

function storedValue(cell: CellMarkup, { strings, date1904 }: SheetContext): StoredValue {
  const stored = cell.value ?? "";
  switch (cell.type) {
    case "":
    case "n":
      return { value: stored, type: "number" };
    case "b":
      return { value: stored, type: "boolean" };
    case "s":
      return { value: strings[Number(stored || NaN)] ?? "", type: "text" };
    case "inlineStr":
      return { value: richText(cell.inline), type: "text" };
    case "d":
      return dateValue(stored, date1904);
    default:
      return { value: decodeWorksheetText(stored), type: "text" };
  }
}

/** A date that no worksheet can hold as a number stays the text that it is. */
function dateValue(text: string, date1904: boolean): StoredValue {
  try {
    return { value: String(strictWorksheetDate(text, date1904).serial), type: "number" };
  } catch {
    return { value: text, type: "text" };
  }
}

/** The workbook's shared texts, by their index. */
export function sharedStrings(root: XmlElement | undefined): string[] {
  return childrenNamed(root, NS.sheet, "si").map(richText);
}

/** The text of all runs. Phonetic guides stand beside the text and are none of it. */
function richText(node: XmlElement | undefined): string {
  let text = "";
  for (const part of node?.children ?? []) {
    if (part.kind !== "element" || part.local === "rPh") continue;
    text += part.local === "t" ? decodeWorksheetText(textContent(part)) : richText(part);
  }
  return text;
}

/** Whether the workbook counts its days from 1904. */
export function countsFrom1904(workbook: XmlElement): boolean {
  const properties = child(workbook, NS.sheet, "workbookPr");
  return ["1", "true"].includes(attribute(properties, "", "date1904"));
}
