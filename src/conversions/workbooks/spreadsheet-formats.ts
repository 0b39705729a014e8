// Opens and writes workbooks in every format besides our own XLSX and delimited text: one
// table says who does it. A format that isn't there yet is refused with one sentence.

import { spreadsheetFormats } from "../../core/model/export-formats";
import { notAvailable } from "../../core/model/not-available";
import { createStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import { writeWorkbook } from "../../workbook/files/own/write-workbook";
import type { WorkbookReadResult } from "../../workbook/model/read-result";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import type { GridFormat } from "./grid-format";

type SpreadsheetFormat = {
  read?: (bytes: Uint8Array) => WorkbookReadResult;
  write?: (model: WorkbookModel, sheetIndex: number) => Uint8Array;
};

/** The formats whose cells the spreadsheet library moves. */
export const gridFormats: Record<"xls" | "xlsb" | "ods" | "xml", GridFormat> = {
  xls: {},
  xlsb: {},
  ods: {},
  xml: {},
};

const formats: ReadonlyMap<string, SpreadsheetFormat> = new Map<string, SpreadsheetFormat>([
  ["strictxlsx", { write: strictWorkbook }],
  ["strictxltx", { write: (model) => officeTemplateKind(strictWorkbook(model), "workbook", true) }],
]);

/** `extension` is one of `spreadsheetImportFormats`. The file stays as it is. */
export function readSpreadsheetFormat(bytes: Uint8Array, extension: string): WorkbookReadResult {
  const read = formats.get(extension)?.read;
  if (!read) throw new Error(notAvailable(`${extension.toUpperCase()} files`));
  return read(bytes);
}

/** `format` is a key of `spreadsheetFormats`. Some formats hold only the worksheet `sheetIndex`. */
export function writeSpreadsheetFormat(
  model: WorkbookModel,
  format: string,
  { sheetIndex = 0 }: { sheetIndex?: number } = {},
): Uint8Array {
  const known = spreadsheetFormats.get(format);
  if (!known) throw new Error("Choose a supported spreadsheet export format.");
  const write = formats.get(format)?.write;
  if (!write) throw new Error(notAvailable(`${known.extension.toUpperCase()} copies`));
  return write(model, sheetIndex);
}

function strictWorkbook(model: WorkbookModel): Uint8Array {
  return createStrictOffice(writeWorkbook(model), "workbook");
}
