// Opens comma- and tab-separated text as a workbook of one worksheet.

import { cellName } from "../../../formula/cell-address";
import { isNumberText } from "../../../workbook/model/number-text";
import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { validateWorkbook } from "../../../workbook/validate-workbook";
import { decodeDelimited, parseDelimited, type Delimiter } from "./parse-delimited";

/** Without a delimiter, the file tells which it uses. */
export function readDelimited(bytes: Uint8Array, delimiter?: Delimiter): WorkbookReadResult {
  const cells: Record<string, WorksheetCell> = {};
  parseDelimited(decodeDelimited(bytes), delimiter).forEach((fields, row) => {
    fields.forEach((field, column) => {
      if (field !== "") cells[cellName(row, column)] = typedField(field);
    });
  });
  const sheet = { name: "Sheet1", cells, columnWidths: {}, merges: [], freezeTopRow: false };
  const model: WorkbookModel = { kind: "workbook", sheets: [sheet] };
  return { model: validateWorkbook(model), editable: true };
}

/**
 * Only what a program writes as a number is one. "007", "+49" and "1,000" stay texts, and so
 * do numbers that are too large.
 */
export function typedField(text: string): { value: string | number; type: "text" | "number" } {
  const number = isNumberText(text) ? Number(text) + 0 : NaN; // no negative zero
  return Number.isFinite(number)
    ? { value: number, type: "number" }
    : { value: text, type: "text" };
}
