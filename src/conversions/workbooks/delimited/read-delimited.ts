// Opens comma- and tab-separated text as a workbook of one worksheet.

import { cellName } from "../../../formula/cell-address";
import { isNumberText } from "../../../workbook/model/number-text";
import type { WorkbookReadResult } from "../../../workbook/model/read-result";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { validateWorkbook } from "../../../workbook/validate-workbook";
import { decodeDelimited, parseDelimited, usedDelimiter, type Delimiter } from "./parse-delimited";

/** Without a delimiter, the file tells which it uses. */
export function readDelimited(bytes: Uint8Array, delimiter?: Delimiter): WorkbookReadResult {
  const text = decodeDelimited(bytes);
  const used = delimiter ?? usedDelimiter(text);
  const cells: Record<string, WorksheetCell> = {};
  const rows = parseDelimited(text, used);
  const decimalSign = decimalSignIn(rows, used);
  rows.forEach((fields, row) => {
    fields.forEach((field, column) => {
      if (field === "") return;
      const number = numberInField(field, decimalSign);
      cells[cellName(row, column)] = { value: number ?? field, type: number ? "number" : "text" };
    });
  });
  const sheet = { name: "Sheet1", cells, columnWidths: {}, merges: [], freezeTopRow: false };
  const model: WorkbookModel = { kind: "workbook", sheets: [sheet] };
  return { model: validateWorkbook(model), editable: true };
}

type DecimalSign = "." | ",";

/** Files with semicolons may have decimals such as 1,50. In 1,250 alone, the comma may stand between thousands. */
function decimalSignIn(rows: readonly (readonly string[])[], delimiter: Delimiter): DecimalSign {
  const isDecimal = (field: string) => /^-?\d+,(?!\d{3}$)\d+$/.test(field);
  return delimiter === ";" && rows.some((fields) => fields.some(isDecimal)) ? "," : ".";
}

/** The text of a plain number, as programs write it. Everything else in a field is text. */
export function numberInField(field: string, decimalSign: DecimalSign): string | undefined {
  const text = decimalSign === "," ? field.replace(".", " ").replace(",", ".") : field;
  return isNumberText(text) && Number.isFinite(Number(text)) ? text : undefined;
}
