// What copying takes along beside the plain text: the values as they are, with their
// number formats. So numbers stay numbers wherever they are pasted, and texts of several
// lines stay in their cell. It travels as text under a clipboard type of its own.

import { cellName } from "../../../formula/cell-address";
import { isWorksheetError } from "../../../formula/values/worksheet-error-codes";
import { type NumberFormatFields, validateNumberFormat } from "../../formats/number-format";
import type { WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { type CellReader, rowPassesFilter } from "../../rules/filter";
import { cellRange } from "../selection/cell-range";

export const copiedCellsType = "application/x-tamwick-cells";

export const mostPastedCells = 10_000;

/** Without a value for a blank cell. */
export type CopiedCell = Pick<WorksheetCell, "value" | "type"> & { format?: NumberFormatFields };

/**
 * Without the rows that the filter hides. `read` gives a cell's calculated value. Gives nothing
 * for more cells than can be pasted.
 */
export function copyCells(
  sheet: WorksheetModel,
  selection: string,
  read: CellReader,
): string | undefined {
  const { start, end, count } = cellRange(selection);
  if (count > mostPastedCells) return undefined;
  const rows: CopiedCell[][] = [];
  for (let row = start.row; row <= end.row; row++) {
    if (!rowPassesFilter(sheet, row, read)) continue;
    const copied: CopiedCell[] = [];
    for (let col = start.col; col <= end.col; col++) {
      const address = cellName(row, col);
      copied.push(copiedCell(sheet.cells[address], () => read(address)));
    }
    rows.push(copied);
  }
  return JSON.stringify(rows);
}

function copiedCell(cell: WorksheetCell | undefined, result: () => unknown): CopiedCell {
  const { value, type } = cell?.formula ? resultContent(result()) : (cell ?? {});
  if (value === undefined || value === "") return {};
  return { value, type, format: numberFormatOf(cell?.format) };
}

/** A look without all that isn't the number format. */
export function numberFormatOf({
  numberFormat,
  formatCode,
}: NumberFormatFields = {}): NumberFormatFields {
  return { ...(numberFormat && { numberFormat }), ...(formatCode && { formatCode }) };
}

function resultContent(result: unknown): Pick<WorksheetCell, "value" | "type"> {
  if (typeof result === "number") return { value: result, type: "number" };
  if (typeof result === "boolean") return { value: result, type: "boolean" };
  return { value: String(result ?? ""), type: isWorksheetError(result) ? "error" : "text" };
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
  const { value, type, format } = cell as CopiedCell;
  if (value === undefined) return {};
  const isValue = ["string", "boolean"].includes(typeof value) || Number.isFinite(value);
  if (!isValue || !cellTypes.includes(type) || (type === "error" && !isWorksheetError(value)))
    throw new Error("Invalid cell value.");
  return { value, type, format: numberFormatOf(validateNumberFormat(format)) };
}
