// Writes one worksheet as comma- or tab-separated text, with the values that its formulas
// have now. Text that another program would run as a formula gets an apostrophe.

import { isBlankCell } from "../../../calculation/cell-content";
import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { dataRange } from "../../../formula/cell-address";
import { eachCell, rangeCells } from "../../../formula/cell-area";
import type { FormulaValue } from "../../../formula/types";
import { isNumberText } from "../../../workbook/model/number-text";
import { valueText } from "../../../workbook/analysis/value-text";
import type { WorkbookModel, WorksheetModel } from "../../../workbook/model/workbook-model";
import { filteredRows } from "../../../workbook/rules/filter";
import { validateWorkbook } from "../../../workbook/validate-workbook";
import { usedRange } from "../cells/used-range";
import { isDelimiter, type Delimiter } from "./parse-delimited";

export type DelimitedExport = {
  sheetIndex?: number;
  delimiter?: Delimiter;
  range?: string; // all used cells, unless given
  visibleOnly?: boolean; // without the rows that the filter hides
  protectFormulas?: boolean;
  bom?: boolean;
};

const mostCells = 100_000;
const largestFile = 10 * 1024 * 1024;
const startsFormula = /^\s*[=+\-@]/;

export function writeDelimited(
  model: WorkbookModel,
  {
    sheetIndex = 0,
    delimiter = ",",
    range = "",
    visibleOnly = false,
    protectFormulas = true,
    bom = true,
  }: DelimitedExport = {},
): Uint8Array {
  const sheet = validateWorkbook(model).sheets[sheetIndex];
  if (!isDelimiter(delimiter) || !sheet) throw new Error("Choose a worksheet and delimiter.");
  const area = range ? dataRange(range) : usedRange(Object.keys(sheet.cells));
  if (rangeCells(area) > mostCells)
    throw new Error("Choose an export range of up to 100,000 cells.");

  const read = valueReader(model, sheet);
  const hidden = visibleOnly ? filteredRows(sheet, read) : new Set();
  const needsQuotes = new RegExp(`["\\r\\n${delimiter}]`);
  const fieldAt = (address: string) => {
    const value = read(address);
    const text = typeof value === "boolean" ? String(value).toUpperCase() : valueText(value);
    const needsGuard =
      protectFormulas && startsFormula.test(text) && !isNumber(sheet, address, value);
    const field = needsGuard ? `'${text}` : text;
    return needsQuotes.test(field) ? `"${field.replaceAll('"', '""')}"` : field;
  };

  let text = bom ? "\ufeff" : "";
  const { start, end } = area;
  for (let { row } = start; row <= end.row; row++) {
    if (hidden.has(row)) continue;
    const fields = eachCell({ start: { ...start, row }, end: { ...end, row } }, fieldAt);
    text += `${fields.join(delimiter)}\r\n`;
    if (text.length > largestFile) failTooLarge(); // before it fills the memory
  }
  const bytes = Buffer.from(text);
  if (bytes.length > largestFile) failTooLarge();
  return bytes;
}

function failTooLarge(): never {
  throw new Error("Export exceeds 10 MiB.");
}

/** A formula's result is guarded by what it is now, whatever type its cell has kept. */
function isNumber({ cells }: WorksheetModel, address: string, value: FormulaValue): boolean {
  if (typeof value === "number") return true;
  const { type, formula } = cells[address] ?? {};
  return !formula && type !== "text" && isNumberText(String(value));
}

function valueReader(model: WorkbookModel, { name, cells }: WorksheetModel) {
  const engine = createWorksheetEngine(model, name);
  return (address: string): FormulaValue => {
    const cell = cells[address];
    if (cell?.formula) return engine.evaluate(cell.formula, address);
    return isBlankCell(cell) ? "" : cell!.value!;
  };
}
