// Makes the editable copy of what a file held. Formulas that can't be calculated here leave only
// their result behind.

import { rememberEntryNames } from "../../../core/model/entry-names";
import { allAtOnce } from "../../../core/model/steps";
import { asSentence } from "../../../core/model/text/as-sentence";
import { safeZezavavFormula } from "../../../functions/formula-policy";
import { getColName } from "../../../formula/cell-address";
import { areaText } from "../../../formula/cell-area";
import { formulaFromFile } from "../../../workbook/files/import/formula-from-file";
import { isUncalculated } from "../../../workbook/files/import/missing-results";
import { formatFromCode, type NumberFormatFields } from "../../../workbook/formats/number-format";
import { withoutResults, withoutSpareResults } from "../../../workbook/gate/spare-results";
import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../../../workbook/model/workbook-model";
import { calculateValidWorkbook, CheckedCells } from "../../../workbook/validate-workbook";
import type { GridCell, GridSheet, GridWorkbook } from "../grid-workbook";
import { readConvertedNames } from "../names/converted-workbook-names";
import { withoutLostFormulas } from "./lost-formulas";

const narrowestColumn = 4; // characters
const widestColumn = 100;

/** Takes a workbook that can be looked at while its formulas are still calculated. */
export type LookAt = (model: WorkbookModel) => void;

/** `extension` names the format in the notice. Nearly always, `lookAt` is given the very model. */
export function importGrid(
  book: GridWorkbook,
  extension: string,
  lookAt?: LookAt,
): WorkbookReadResult {
  const formats = new Map<string, NumberFormatFields>();
  const sheets = book.sheets.map((sheet) => importSheet(sheet, formats));
  const read: WorkbookModel = { kind: "workbook", date1904: book.date1904, sheets };
  const stored = readConvertedNames(read, book.names);
  const named = isUncalculated(stored) ? withoutResults(stored) : stored;
  const checked = new CheckedCells();
  // What is too large yet may be refused: one long text can stand in thousands of cells.
  if (allAtOnce(withoutSpareResults(named, checked)) === named) lookAt?.(named);
  const { model: complete, lost, calculated } = withoutLostFormulas(named, arrayCells(book));
  const model = allAtOnce(withoutSpareResults(complete, checked));
  calculateValidWorkbook(model, { checked, calculated });
  const merges = book.sheets.flatMap((sheet) => sheet.merges);
  const omitted = merges.length - sheets.reduce((kept, sheet) => kept + sheet.merges!.length, 0);
  return {
    model,
    editable: true,
    reason: [
      `Converted ${extension.toUpperCase()} copy. Values, supported formulas and dates are imported.`,
      "Other formatting, charts, macros, connections and advanced features are not imported.",
      ...(omitted > 0 ? [`${omitted} unsupported merged ranges were omitted.`] : []),
      ...(lost > 0 ? [`${lost} unsupported formulas were imported as values.`] : []),
      "The original file is unchanged.",
    ].join(" "),
  };
}

function importSheet(
  { name, cells, merges, columnWidths }: GridSheet,
  formats: Map<string, NumberFormatFields>,
): WorksheetModel {
  const imported: Record<string, WorksheetCell> = {};
  const addresses: string[] = [];
  for (const [address, cell] of cells) {
    if (cell.type === "blank" && !cell.formula) continue;
    imported[address] = importCell(cell, formats, () => `${name}!${address}`);
    addresses.push(address);
  }
  rememberEntryNames(imported, addresses);
  const widths = [...columnWidths].map(([column, width]) => [
    getColName(column),
    Math.min(Math.max(width, narrowestColumn), widestColumn),
  ]);
  return {
    name,
    cells: imported,
    columnWidths: Object.fromEntries(widths),
    merges: merges.filter(isHorizontal).map(areaText),
    freezeTopRow: false,
  };
}

function isHorizontal({ start, end }: GridSheet["merges"][number]): boolean {
  return start.row === end.row && start.col < end.col;
}

function importCell(
  { type, value, formula, formatCode }: GridCell,
  formats: Map<string, NumberFormatFields>,
  place: () => string,
): WorksheetCell {
  const cell: WorksheetCell = type === "blank" ? {} : { value, type };
  if (formula) cell.formula = checkedFormula(formula, place);
  if (formatCode) {
    let format = formats.get(formatCode);
    if (!format) formats.set(formatCode, (format = formatFromCode(formatCode)));
    if (format.numberFormat !== "general") cell.format = format;
  }
  return cell;
}

function checkedFormula(text: string, place: () => string): string {
  const formula = formulaFromFile(inOneLine(text));
  try {
    return `=${safeZezavavFormula(formula)}`;
  } catch (error) {
    throw new Error(
      `${place()}: ${asSentence((error as Error).message)} The source file is unchanged.`,
    );
  }
}

/** Long formulas are often broken into lines, which changes nothing but texts in them. */
function inOneLine(formula: string): string {
  if (!/[\t\r\n]/.test(formula)) return formula;
  return formula.replace(/"[^"]*"|[\t\r\n]+/g, (part) => (part.startsWith('"') ? part : " "));
}

/** The cells of each worksheet whose formulas calculate with whole lists. */
function arrayCells({ sheets }: GridWorkbook): ReadonlySet<string>[] {
  return sheets.map(
    ({ cells }) =>
      new Set([...cells].flatMap(([address, { inArray }]) => (inArray ? address : []))),
  );
}
