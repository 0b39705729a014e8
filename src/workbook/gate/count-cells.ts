// Checks the cells of one worksheet, one after the other, and counts what the whole
// workbook may hold only so much of. The first fault is thrown as a sentence.

import { cellAddress } from "../../core/model/cell-address";
import { knownEntryValues } from "../../core/model/entry-names";
import { formatting } from "../../core/model/formatting";
import { safeZezavavFormula } from "../../functions/formula-policy";
import { isWorksheetError } from "../../formula/values/worksheet-error-codes";
import { validateNumberFormat } from "../formats/number-format";
import { validateCellNote } from "../model/cell-note";
import { isPlainText, isRecord } from "../model/checks";
import type { CellFormat } from "../model/workbook-model";
import { utf8Length } from "../../core/model/text/text-length";

export type CellCounts = {
  cells: number;
  notes: number;
  textBytes: number; // of values and formulas, in UTF-8
  formulas: number;
};

const most = { cells: 100_000, notes: 1_000, textBytes: 4 * 1024 * 1024 };
const longestText = 100_000;

export const noCells: Readonly<CellCounts> = { cells: 0, notes: 0, textBytes: 0, formulas: 0 };

export function addCounts(one: CellCounts, other: CellCounts): CellCounts {
  return {
    cells: one.cells + other.cells,
    notes: one.notes + other.notes,
    textBytes: one.textBytes + other.textBytes,
    formulas: one.formulas + other.formulas,
  };
}

export function fitsWorkbook({ cells, notes, textBytes }: CellCounts): boolean {
  return cells <= most.cells && notes <= most.notes && textBytes <= most.textBytes;
}

/** `before` counts the worksheets to the left; the result counts this one alone. */
export function countCells(
  cells: Record<string, unknown>,
  addresses: readonly string[],
  before: CellCounts,
): CellCounts {
  const counts = { ...noCells };
  const records = knownEntryValues(cells);
  for (let place = 0; place < addresses.length; place++) {
    const address = addresses[place]!;
    cellAddress(address);
    const cell = records ? records[place] : cells[address];
    if (isRecord(cell) && cell.note) {
      validateCellNote(cell.note);
      counts.notes += 1;
      if (before.notes + counts.notes > most.notes)
        throw new Error("Use up to 1,000 cell notes per workbook.");
    }
    counts.cells += 1;
    if (before.cells + counts.cells > most.cells || !isRecord(cell))
      throw new Error("Workbook exceeds 100,000 cells.");
    counts.textBytes += contentBytes(cell);
    if (cell.formula) counts.formulas += 1;
    if (before.textBytes + counts.textBytes > most.textBytes)
      throw new Error("Workbook text exceeds 4 MiB.");
    if (cell.format) checkFormat(cell.format);
  }
  return counts;
}

function contentBytes(cell: Record<string, unknown>): number {
  const { value, formula } = cell;
  const isText = typeof value === "string";
  if (!isText && !Number.isFinite(value) && typeof value !== "boolean" && "value" in cell)
    throw new Error("Invalid cell value.");
  if (cell.type === "error" && !isWorksheetError(value))
    throw new Error("Invalid or unsupported worksheet error value.");
  if (
    (isText && (value.length > longestText || !isPlainText(value))) ||
    (formula && typeof formula !== "string")
  )
    throw new Error("Invalid cell text.");
  const valueBytes = isText ? utf8Length(value) : "value" in cell ? String(value).length : 0;
  if (!formula) return valueBytes;
  safeZezavavFormula(formula as string);
  return valueBytes + utf8Length(formula as string);
}

function checkFormat(format: unknown) {
  if (!isRecord(format)) return void formatting(format);
  const { numberFormat: _, formatCode: __, ...look } = format;
  formatting(look);
  validateNumberFormat(format as CellFormat);
  if ("wrap" in format && typeof format.wrap !== "boolean")
    throw new Error("Invalid text wrapping.");
}
