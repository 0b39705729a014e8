// Writes the cells of a worksheet, with the values that its formulas have now.

import { isBlankCell } from "../../../calculation/cell-content";
import { encodeWorksheetText } from "../../../core/office/workbooks/worksheet-text";
import { escapeText } from "../../../core/office/xml/write-xml";
import { parseCellRef } from "../../../formula/cell-address";
import type { WorksheetEngine } from "../../../formula/types";
import { isNumberText } from "../../model/number-text";
import type { WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { filteredRows } from "../../rules/filter";
import { formulaResult, type ResultRoom } from "../formula-result";
import type { CellStyles } from "./cell-styles";
import { elementText, formulaText, isMostlyMarkup } from "./worksheet-markup";

/** What the worksheets share while a workbook is written. */
export type WorkbookWriting = ResultRoom & {
  /**
   * Formulas may refer to other worksheets, so writing one needs the whole list.
   */
  sheets: readonly WorksheetModel[];
  styles: CellStyles;
  calculator: WorksheetEngine;
};

/** The `sheetData` element. Each row becomes bytes at once, which keeps little in memory. */
export function sheetDataXml(sheet: WorksheetModel, writing: WorkbookWriting): Uint8Array {
  const { name, cells, rowHeights = {} } = sheet;
  const engine = writing.calculator.forSheet(name);
  // The filter judges what a formula gives now, not what is stored beside it. With "greater than
  // 5", the formula =A3+5 over a 1 in A3 counts as 6 and stays visible.
  const hidden = filteredRows(sheet, (address) => {
    const { formula, value = "" } = cells[address] ?? {};
    return formula ? engine.evaluate(formula, address) : value;
  });
  const rows = storedRows(cells);
  // A row that only has a height or is hidden needs an element too. Heights are keyed from 1,
  // hence the subtraction: key "9" is row 8 here.
  for (const row of [...Object.keys(rowHeights).map((row) => Number(row) - 1), ...hidden])
    if (!rows.has(row)) rows.set(row, []);

  const pieces = [Buffer.from("<sheetData>")];
  // Cells come in the order of the model's keys, and the rows added above come last, but the file
  // format wants rows ascending.
  for (const [row, stored] of [...rows].sort(([one], [other]) => one - other)) {
    const height = rowHeights[row + 1];
    let markup = `<row r="${row + 1}"`;
    if (height !== undefined) markup += ` ht="${height}" customHeight="1"`;
    markup += hidden.has(row) ? ' hidden="1">' : ">";
    // Columns are compared by number, since as text AA would come before B. The sort changes only
    // the lists made by storedRows, not the model.
    for (const { address } of stored.sort((one, other) => one.col - other.col)) {
      const cell = cells[address]!;
      markup += `<c r="${address}" s="${writing.styles.stylesFor(cell)}"`;
      markup += cell.formula
        ? formulaContent(cell.formula, { sheet: name, cell: address }, engine, writing)
        : valueContent(cell);
    }
    pieces.push(Buffer.from(`${markup}</row>`));
  }
  pieces.push(Buffer.from("</sheetData>"));
  return Buffer.concat(pieces);
}

type StoredCell = { address: string; col: number };

/** The cells of each row. Rows and columns count from 0. */
function storedRows(cells: WorksheetModel["cells"]): Map<number, StoredCell[]> {
  const rows = new Map<number, StoredCell[]>();
  for (const address in cells) {
    const { row, col } = parseCellRef(address)!;
    const stored = rows.get(row);
    if (stored) stored.push({ address, col });
    else rows.set(row, [{ address, col }]);
  }
  return rows;
}

// What follows the style inside the start tag of a cell, up to its end tag.

const empty = "/>";

function formulaContent(
  formula: string,
  place: { sheet: string; cell: string },
  engine: WorksheetEngine,
  writing: WorkbookWriting,
): string {
  const written = formulaText(formula, { ...place, sheets: writing.sheets });
  // A half-typed formula such as =1+ is kept as visible text instead of being lost.
  if (written === undefined) return textContent(formula);
  const { type, value } = formulaResult(engine, formula, place.cell, writing);
  const result = value === undefined ? "" : `<v>${elementText(value)}</v>`;
  // An empty type leaves the attribute out, which means a number. The type has to be an empty
  // string for that: undefined would be printed as a word.
  return `${type && ` t="${type}"`}><f>${written}</f>${result}</c>`;
}

const booleans = new Map([
  ["true", "1"],
  ["1", "1"],
  ["false", "0"],
  ["0", "0"],
]);

function valueContent(cell: WorksheetCell): string {
  const { type, value } = cell;
  if (typeof value === "number" && (type === "number" || type === undefined))
    return `><v>${value}</v></c>`;
  // This comes before the checks of the types, so a cell whose number was deleted is written as
  // empty and not refused.
  if (isBlankCell(cell)) return empty;
  const text = String(value);
  if (type === "error") return ` t="e"><v>${escapeText(text)}</v></c>`;
  if (type === "boolean" || typeof value === "boolean") {
    const written = booleans.get(text);
    if (!written) throw new Error("Invalid Boolean cell.");
    return ` t="b"><v>${written}</v></c>`;
  }
  const isPlain = isNumberText(text);
  // Without a type, only a text that isNumberText accepts becomes a number: "1.50" does, "007"
  // stays text. With the type "number", whatever Number can read is taken.
  if (type === "number" || (type !== "text" && isPlain)) {
    const number = Number(text);
    // Number turns an empty text into 0, so that case is refused by its own check.
    if (text === "" || !Number.isFinite(number)) throw new Error("Invalid numeric cell.");
    // A plain number keeps its digits, so "1.50" stays "1.50". Other notations are converted: "
    // 0x10 " becomes 16.
    return `><v>${isPlain ? text : number}</v></c>`;
  }
  return textContent(text);
}

function textContent(text: string): string {
  return ` t="inlineStr"><is><t xml:space="preserve">${longText(text)}</t></is></c>`;
}

function longText(text: string): string {
  const encoded = encodeWorksheetText(text);
  if (!isMostlyMarkup(encoded)) return escapeText(encoded);
  // The sequence that ends a CDATA section can't stand inside one. It is split after its two
  // brackets, and the rest begins a new section, so readers join both to the same text.
  return `<![CDATA[${encoded.replaceAll("]]>", "]]]]><![CDATA[>")}]]>`;
}
