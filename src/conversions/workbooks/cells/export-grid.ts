// Turns a workbook into what older formats can hold: its cells with the values that their
// formulas have now. Refuses what a format has no room for before anything is written.

import { isBlankCell } from "../../../calculation/cell-content";
import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { rangeCells } from "../../../formula/cell-area";
import { dataRange } from "../../../formula/cell-address";
import { normalizeFunctionPrefixes, safeZezavavFormula } from "../../../functions/formula-policy";
import type { WorksheetEngine } from "../../../formula/types";
import { isWorksheetError, knownError } from "../../../formula/values/worksheet-error-codes";
import { valueText } from "../../../workbook/analysis/value-text";
import { shownCode } from "../../../workbook/formats/format-cell-value";
import { numberFormatCode } from "../../../workbook/formats/number-format";
import { isNumberText } from "../../../workbook/model/number-text";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../workbook/model/workbook-model";
import type { GridCell, GridSheet, GridValue, GridWorkbook } from "../grid-workbook";
import { writeConvertedNames } from "../names/converted-workbook-names";
import { usedRange } from "./used-range";

const mostCells = 100_000; // from A1 to the last used row and column
const lastXlsCell = { row: 65_535, col: 255 };
const binaryFormats = new Set(["xls", "xlsb"]);
const longestBinaryText = 32_767; // characters

/**
 * `format` is a key of `spreadsheetFormats`, `sheets` are those of the model to be written, and
 * `after` may be a calculator that knows the model's results.
 */
export function exportGrid(
  model: WorkbookModel,
  format: string,
  {
    sheets = model.sheets,
    after,
  }: { sheets?: readonly WorksheetModel[]; after?: WorksheetEngine | undefined } = {},
): GridWorkbook {
  const engine = createWorksheetEngine(model, sheets[0]!.name, { after });
  return {
    sheets: sheets.map((sheet) => exportSheet(sheet, format, engine.forSheet(sheet.name))),
    date1904: model.date1904 === true,
    names: formatsWithFormulas.has(format) ? writeConvertedNames(model) : [],
  };
}

function exportSheet(
  { name, cells, merges }: WorksheetModel,
  format: string,
  engine: WorksheetEngine,
): GridSheet {
  const used = usedRange(Object.keys(cells));
  if (format === "xls" && (used.end.row > lastXlsCell.row || used.end.col > lastXlsCell.col))
    throw new Error("XLS supports at most 65,536 rows and 256 columns.");
  if (rangeCells(used) > mostCells) throw new Error("Export up to 100,000 cells per sheet.");
  const exported = new Map<string, GridCell>();
  for (const address in cells) {
    const cell = cells[address]!;
    const value = cell.formula ? formulaValue(engine, cell.formula, address) : storedValue(cell);
    if (
      binaryFormats.has(format) &&
      value.type === "text" &&
      value.value.length > longestBinaryText
    )
      throw new Error(
        `${name}!${address} has more than 32,767 characters, which this format can’t hold. Keep the XLSX original, or choose another format.`,
      );
    exported.set(address, exportCell(cell, value, format));
  }
  return {
    name,
    cells: exported,
    merges: (merges || []).map(dataRange),
    columnWidths: new Map(),
  };
}

const formatsWithFormulas = new Set(["xls", "xlsb", "ods", "xml"]);

function exportCell({ formula, format: look }: WorksheetCell, value: GridValue, format: string) {
  const cell: GridCell = { ...value };
  // In binary formats the usual date is that of each reader. All others spell it out.
  if (look?.numberFormat)
    cell.formatCode = binaryFormats.has(format) ? numberFormatCode(look) : shownCode(look);
  if (!formatsWithFormulas.has(format)) return cell;
  if (formula) cell.formula = safeZezavavFormula(formula);
  if (format === "ods") return openDocumentCell(cell);
  if (cell.type === "error" && cell.value === "#CALC!")
    throw new Error(
      "This format cannot preserve the #CALC! worksheet error. Save as XLSX to retain it.",
    );
  return cell;
}

/** OpenDocument has no stored errors: there, an error is the result of a formula. */
function openDocumentCell(cell: GridCell): GridCell {
  if (cell.formula) cell.formula = normalizeFunctionPrefixes(cell.formula);
  if (cell.type !== "error") return cell;
  return { ...cell, type: "text", formula: cell.formula ?? cell.value };
}

function formulaValue(engine: WorksheetEngine, formula: string, address: string): GridValue {
  const { value, error } = engine.evaluateResult(formula, address);
  const known = error && knownError(value);
  if (isWorksheetError(known)) return { type: "error", value: known };
  if (typeof value === "number" && Number.isFinite(value)) return { type: "number", value };
  if (typeof value === "boolean") return { type: "boolean", value };
  return { type: "text", value: valueText(value) };
}

const booleans = new Map([
  ["true", true],
  ["1", true],
  ["false", false],
  ["0", false],
]);

function storedValue(cell: WorksheetCell): GridValue {
  if (isBlankCell(cell)) return { type: "blank" };
  const { type, value } = cell;
  const text = String(value);
  if (type === "error") return { type, value: text };
  if (type === "boolean" || typeof value === "boolean") {
    const isTrue = booleans.get(text);
    if (isTrue === undefined) throw new Error("Invalid Boolean cell.");
    return { type: "boolean", value: isTrue };
  }
  if (type === "number" || typeof value === "number" || (type !== "text" && isNumberText(text))) {
    const number = Number(text);
    if (text === "" || !Number.isFinite(number)) throw new Error("Invalid numeric cell.");
    return { type: "number", value: number };
  }
  return { type: "text", value: text };
}
