// Writes the cells of a worksheet, with the values that its formulas have now.

import { encodeWorksheetText } from "../../../core/office/edit/worksheet-text";
import { escapeText } from "../../../core/office/write-xml";
import { isBlankCell } from "../../../formula/calculation/cell-content";
import { parseCellRef } from "../../../formula/cell-address";
import type { WorkbookEngine } from "../../../formula/types";
import { isWorksheetError } from "../../../functions/worksheet-error-codes";
import { valueText } from "../../analysis/chart-data";
import { isNumberText } from "../../model/number-text";
import type { WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { filteredRows } from "../../rules/filter";
import type { CellStyles } from "./cell-styles";
import { elementText, flag, formulaText } from "./worksheet-markup";

/** What the worksheets share while a workbook is written. */
export type WorkbookWriting = {
  sheets: readonly WorksheetModel[];
  styles: CellStyles;
  calculator: WorkbookEngine;
  /**
   * Bytes left for texts that formulas give. A short formula can give a very long text,
   * and a file must not grow too large for what programs calculate anyway.
   */
  roomForResults: number;
};

/** The `sheetData` element. */
export function sheetDataXml(sheet: WorksheetModel, writing: WorkbookWriting): string {
  const engine = writing.calculator.forSheet(sheet.name);
  const rows = rowContents(sheet, engine, writing);
  const heights = sheet.rowHeights ?? {};
  const hidden = filteredRows(sheet, (address) => {
    const { formula, value = "" } = sheet.cells[address] ?? {};
    return formula ? engine.evaluate(formula, address) : value;
  });
  const numbered = (row: string) => Number(row) - 1;
  for (const row of [...Object.keys(heights).map(numbered), ...hidden])
    if (!rows.has(row)) rows.set(row, "");

  const markup = [...rows]
    .sort(([one], [other]) => one - other)
    .map(([row, cells]) => {
      const height = heights[row + 1];
      const look =
        (height === undefined ? "" : ` ht="${height}" customHeight="1"`) +
        (hidden.has(row) ? ' hidden="1"' : "");
      return `<row r="${row + 1}"${look}>${cells}</row>`;
    });
  return `<sheetData>${markup.join("")}</sheetData>`;
}

/** The cells of each row from left to right; rows count from 0. */
function rowContents(
  { name, cells }: WorksheetModel,
  engine: WorkbookEngine,
  writing: WorkbookWriting,
): Map<number, string> {
  const placed = Object.keys(cells).map((address) => ({ address, ...parseCellRef(address)! }));
  placed.sort((one, other) => one.row - other.row || one.col - other.col);
  const rows = new Map<number, string>();
  for (const { address, row } of placed) {
    const cell = cells[address]!;
    const start = `<c r="${address}" s="${writing.styles.stylesFor(cell)}"`;
    const content = cell.formula
      ? formulaContent(cell.formula, { sheet: name, cell: address }, engine, writing)
      : valueContent(cell);
    rows.set(row, `${rows.get(row) ?? ""}${start}${content}`);
  }
  return rows;
}

// What follows the style inside the start tag of a cell, up to its end tag.

const empty = "/>";

function formulaContent(
  formula: string,
  place: { sheet: string; cell: string },
  engine: WorkbookEngine,
  writing: WorkbookWriting,
): string {
  const written = formulaText(formula, { ...place, sheets: writing.sheets });
  if (written === undefined) return textContent(formula);
  const { value, error } = engine.evaluateResult(formula, place.cell);
  const content = (type: string, result: string) => `${type}><f>${written}</f><v>${result}</v></c>`;
  if (Number.isFinite(value)) return content("", String(value));
  if (typeof value === "boolean") return content(' t="b"', flag(value));
  if (error && isWorksheetError(value)) return content(' t="e"', value);
  const text = elementText(valueText(value));
  const size = Buffer.byteLength(text);
  if (size > writing.roomForResults) return `><f>${written}</f></c>`;
  writing.roomForResults -= size;
  return content(' t="str"', text);
}

const booleans = new Map([
  ["true", "1"],
  ["1", "1"],
  ["false", "0"],
  ["0", "0"],
]);

function valueContent(cell: WorksheetCell): string {
  if (isBlankCell(cell)) return empty;
  const { type, value } = cell;
  const text = String(value);
  if (type === "error") return ` t="e"><v>${escapeText(text)}</v></c>`;
  if (type === "boolean" || typeof value === "boolean") {
    const written = booleans.get(text);
    if (!written) throw new Error("Invalid Boolean cell.");
    return ` t="b"><v>${written}</v></c>`;
  }
  const isPlain = isNumberText(text);
  if (type === "number" || (type !== "text" && isPlain)) {
    const number = Number(text);
    if (text === "" || !Number.isFinite(number)) throw new Error("Invalid numeric cell.");
    return `><v>${isPlain ? text : number}</v></c>`;
  }
  return textContent(text);
}

function textContent(text: string): string {
  return ` t="inlineStr"><is><t xml:space="preserve">${longText(text)}</t></is></c>`;
}

/** Pasted markup would grow to several times its length if each of its signs were escaped. */
function longText(text: string): string {
  const encoded = encodeWorksheetText(text);
  const escaped = escapeText(encoded);
  if (escaped.length < 1_000 || escaped.length < 2 * encoded.length) return escaped;
  return `<![CDATA[${encoded.replaceAll("]]>", "]]]]><![CDATA[>")}]]>`;
}
