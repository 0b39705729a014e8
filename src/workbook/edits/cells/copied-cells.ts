// What copying takes along beside the plain text: the values as they are, with their
// number formats. So numbers stay numbers wherever they are pasted, and texts of several
// lines stay in their cell. It travels as text under a clipboard type of its own.

import { cellName } from "../../../formula/cell-address";
import { shift1904 } from "../../../functions/dates/date-serials";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { isDayCode } from "../../formats/date-code";
import { numberIn } from "../../formats/format-cell-value";
import {
  type NumberFormatFields,
  numberFormatCode,
  validateNumberFormat,
} from "../../formats/number-format";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { type CellReader, rowPassesFilter } from "../../rules/filter";
import { cellRange } from "../selection/cell-range";

export const copiedCellsType = "application/x-tamwick-cells";

export const mostPastedCells = 10_000;

/** Without a value for a blank cell. */
export type CopiedCell = Pick<WorksheetCell, "value" | "type"> & {
  format?: NumberFormatFields;
  isResult?: true; // of a formula, which stays behind
};

/**
 * Without the rows that the filter hides. `read` gives a cell's calculated value. Gives nothing
 * for more cells than can be pasted. On their way, the days of all workbooks count from 1900.
 */
export function copyCells(
  model: WorkbookModel,
  sheetIndex: number,
  selection: string,
  read: CellReader,
): string | undefined {
  const sheet = model.sheets[sheetIndex]!;
  const { start, end, count } = cellRange(selection);
  if (count > mostPastedCells) return undefined;
  const rows: CopiedCell[][] = [];
  for (let row = start.row; row <= end.row; row++) {
    if (!rowPassesFilter(sheet, row, read)) continue;
    const copied: CopiedCell[] = [];
    for (let col = start.col; col <= end.col; col++) {
      const address = cellName(row, col);
      const cell = copiedCell(sheet.cells[address], address, read);
      copied.push(model.date1904 ? withShiftedDay(cell, shift1904) : cell);
    }
    rows.push(copied);
  }
  return JSON.stringify(rows);
}

function copiedCell(
  { formula, ...cell }: WorksheetCell = {},
  address: string,
  read: CellReader,
): CopiedCell {
  const { value, type } = formula ? resultContent(read(address)) : cell;
  if (value === undefined || value === "") return {};
  const format = numberFormatOf(cell.format);
  return { value, type, format, ...(formula && { isResult: true }) };
}

/** A look without all that isn't the number format. */
function numberFormatOf({ numberFormat, formatCode }: NumberFormatFields = {}): NumberFormatFields {
  return { ...(numberFormat && { numberFormat }), ...(formatCode && { formatCode }) };
}

function resultContent(result: unknown): Pick<WorksheetCell, "value" | "type"> {
  if (typeof result === "number") return { value: result, type: "number" };
  if (typeof result === "boolean") return { value: result, type: "boolean" };
  return { value: String(result ?? ""), type: isWorksheetError(result) ? "error" : "text" };
}

export function withShiftedDay(cell: CopiedCell, shift: number): CopiedCell {
  const number = numberIn(cell.value ?? "", cell.type);
  const isDay = number !== undefined && isDayCode(numberFormatCode(cell.format));
  return isDay ? { ...cell, value: number + shift } : cell;
}

/** Reads what `copyCells` wrote. Gives nothing for any other text: anyone may fill a clipboard. */
export function readCopiedCells(text: string): CopiedCell[][] | undefined {
  try {
    return (JSON.parse(text) as unknown[][]).map((row) => row.map(readCell));
  } catch {
    return undefined;
  }
}

const cellTypes: unknown[] = ["text", "number", "boolean", "error", undefined];

function readCell(cell: unknown): CopiedCell {
  const { value, type, format, isResult } = cell as CopiedCell;
  if (value === undefined) return {};
  const isValue = ["string", "boolean"].includes(typeof value) || Number.isFinite(value);
  if (!isValue || !cellTypes.includes(type) || (type === "error" && !isWorksheetError(value)))
    throw new Error("Invalid cell value.");
  const validFormat = numberFormatOf(validateNumberFormat(format));
  return { value, type, format: validFormat, ...(isResult && { isResult: true }) };
}
