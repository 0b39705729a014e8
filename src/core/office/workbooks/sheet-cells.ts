// Reads the cells of a worksheet of any program: their addresses, stored texts and
// types, without judging them.

import { cellAddress, columnLetters } from "../../model/cell-address";
import { strictWorksheetDate } from "../../model/strict-worksheet-date";
import { NS } from "../office-xml";
import {
  attribute,
  child,
  childrenNamed,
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
  const cellsOf = rowReader();
  for (const row of childrenNamed(child(worksheet, NS.sheet, "sheetData"), NS.sheet, "row"))
    for (const cell of cellsOf(row)) cells.push(cell);
  return cells;
}

/**
 * Gives the cells of one row after the other. Rows and cells may leave out their address
 * and then follow the one before; they get it here, so that it can be relied on from now on.
 */
export function rowReader(): (row: XmlElement) => XmlElement[] {
  let lastRow = 0;
  return (row) => {
    if (attribute(row, "", "r") === "") setAttribute(row, "", "r", lastRow + 1);
    lastRow = Number(attribute(row, "", "r"));
    let lastColumn = 0;
    const cells = childrenNamed(row, NS.sheet, "c");
    for (const cell of cells) {
      const address = attribute(cell, "", "r");
      if (address === "") setAttribute(cell, "", "r", columnLetters(++lastColumn) + lastRow);
      else lastColumn = columnOf(address) ?? lastColumn + 1;
    }
    return cells;
  };
}

/** A broken address is for the caller to refuse; the count goes on. */
function columnOf(address: string): number | undefined {
  try {
    return cellAddress(address).col;
  } catch {
    return undefined;
  }
}

export function storedCell(cell: XmlElement, context: SheetContext): StoredCell {
  const formula = child(cell, NS.sheet, "f");
  const { value, type } = storedValue(cell, context);
  return { value, formula: formula ? decodeWorksheetText(textContent(formula)) : null, type };
}

type StoredValue = Pick<StoredCell, "value" | "type">;

function storedValue(cell: XmlElement, { strings, date1904 }: SheetContext): StoredValue {
  const stored = textContent(child(cell, NS.sheet, "v"));
  switch (attribute(cell, "", "t")) {
    case "":
    case "n":
      return { value: stored, type: "number" };
    case "b":
      return { value: stored, type: "boolean" };
    case "s":
      return { value: strings[Number(stored || NaN)] ?? "", type: "text" };
    case "inlineStr":
      return { value: richText(child(cell, NS.sheet, "is")), type: "text" };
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
