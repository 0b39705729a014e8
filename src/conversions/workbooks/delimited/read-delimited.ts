// Opens comma- and tab-separated text as a workbook of one worksheet.

import { cellName } from "../../../formula/cell-address";
import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { validateWorkbook } from "../../../workbook/validate-workbook";
import { FieldReader } from "../written/field-reader";
import { FieldCells } from "./field-cells";
import { decodeDelimited, parseDelimited, type Delimiter } from "./parse-delimited";
import { usedDelimiter } from "./used-delimiter";

/** Without a delimiter, the file tells which it uses. */
export function readDelimited(bytes: Uint8Array, delimiter?: Delimiter): WorkbookReadResult {
  const text = decodeDelimited(bytes);
  const used = delimiter ?? usedDelimiter(text);
  const rows = parseDelimited(text, used);
  const fieldCells = new FieldCells(new FieldReader(rows, { isForPeople: used === ";" }));
  const cells: Record<string, WorksheetCell> = {};
  rows.forEach((fields, row) => {
    fields.forEach((field, column) => {
      if (field !== "") cells[cellName(row, column)] = fieldCells.cell(field, column);
    });
  });
  const sheet = { name: "Sheet1", cells, columnWidths: {}, merges: [], freezeTopRow: false };
  const found = !delimiter && { delimiter: used };
  const model: WorkbookModel = { kind: "workbook", sheets: [{ ...sheet, ...found }] };
  return { model: validateWorkbook(model), editable: true };
}
