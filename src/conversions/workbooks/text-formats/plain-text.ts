// Opens text that somebody named like a workbook. Tabs or commas set its columns apart where
// they do so throughout; otherwise it is formatted text.

import { addCell, emptySheet } from "../cells/add-cell";
import { parseDelimited } from "../delimited/parse-delimited";
import { numberInField } from "../delimited/read-delimited";
import type { GridSheet } from "../grid-workbook";
import { readPrn } from "./prn";
import { decodeTableText } from "./table-text";

export function readPlainText(bytes: Uint8Array): GridSheet {
  const text = decodeTableText(bytes);
  if (text.trim() === "") throw new Error("This file is empty. The original file is unchanged.");
  const delimiter = text.includes("\t") ? "\t" : ",";
  const rows = text.includes(delimiter) ? delimitedRows(text, delimiter) : undefined;
  if (!rows) return readPrn(bytes);
  const sheet = emptySheet("Sheet1");
  rows.forEach((fields, row) =>
    fields.forEach((field, column) => {
      if (field === "") return;
      const number = numberInField(field, ".");
      addCell(
        sheet,
        row,
        column,
        number ? { type: "number", value: Number(number) } : { type: "text", value: field },
      );
    }),
  );
  return sheet;
}

function delimitedRows(text: string, delimiter: "\t" | ","): string[][] | undefined {
  try {
    return parseDelimited(text, delimiter);
  } catch {
    return undefined; // its quotation marks or lengths are those of other text
  }
}
