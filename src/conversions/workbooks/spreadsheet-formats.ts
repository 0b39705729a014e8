// Opens and writes workbooks in every format besides our own XLSX and delimited text: tables
// say who does it.
//
// All of it is synchronous and may take long with a hostile file: the application calls it
// in a thread of its own (`thread/convert-in-thread`).

import { spreadsheetFormats, type SpreadsheetFormat } from "../../core/model/export-formats";
import { createStrictOffice } from "../../core/office/strict/strict-office";
import { officeTemplateKind } from "../../core/office/template-kind";
import type { OfficeFiles } from "../../core/office/office-files";
import { spreadsheetImportFormats } from "../../core/store/contract";
import type { WorksheetEngine } from "../../formula/types";
import { writeWorkbook } from "../../workbook/files/own/write-workbook";
import type { WorkbookReadResult } from "../../workbook/model/read-result";
import type { WorkbookModel, WorksheetModel } from "../../workbook/model/workbook-model";
import { calculateValidWorkbook } from "../../workbook/validate-workbook";
import { readMhtml, writeMhtml } from "../mhtml";
import { completeXls, completeXlsb } from "./binary/read/complete-binary";
import { exportGrid } from "./cells/export-grid";
import { importGrid, type LookAt } from "./cells/import-grid";
import { assertLegacyXmlFormulaNames } from "./cells/legacy-xml-names";
import { contentKind, packageKind, type ContentKind } from "./content-kind";
import type { GridFormat } from "./grid-format";
import { isOldWorkbook } from "./grid-library/bare-workbook";
import { withoutSharedFormulas } from "./grid-library/shared-formulas";
import { readGrid, writeGrid } from "./grid-library/spreadsheet-library";
import type { GridSheet, GridWorkbook } from "./grid-workbook";
import { readOds } from "./ods/read-ods";
import { writeOds } from "./ods/write-ods";
import { countedFrom1900 } from "./text-formats/days-from-1900";
import { readDbf, writeDbf } from "./text-formats/dbf";
import { readDif, writeDif } from "./text-formats/dif";
import { readPlainText } from "./text-formats/plain-text";
import { readPrn, writePrn } from "./text-formats/prn";
import { readWebTables } from "./text-formats/read-web-tables";
import { readSylk, writeSylk } from "./text-formats/sylk";
import { writeWebTable } from "./text-formats/write-web-table";
import { readWorkbookPackage } from "./workbook-package";
import { writeXls } from "./xls/xls-formula-parts";
import { writeXlsTemplate } from "./xls/xls-template";
import { writeXlsb } from "./xlsb/xlsb-formula-parts";
import { readExcelXml } from "./xml-2003/read-excel-xml";
import { writeExcelXml } from "./xml-2003/write-excel-xml";

/** The formats that hold a whole workbook with its formulas. */
const gridFormats = {
  xls: {
    read: (bytes) => completed(bytes, completeXls),
    write: (copy) => writeXls(copy, (book) => writeGrid(book, "xls")),
  },
  xlsb: {
    read: (bytes, files = readWorkbookPackage(bytes)) =>
      completed(bytes, (book) => completeXlsb(book, files)),
    write: (copy) => writeXlsb(copy, (book) => writeGrid(book, "xlsb")),
  },
  ods: { read: readOds, write: writeOds },
  xml: { read: readExcelXml, write: writeExcelXml },
} satisfies Record<string, GridFormat>;

/** What the spreadsheet library finds in a file, with everything that it leaves out. */
function completed(
  bytes: Uint8Array,
  complete: (book: GridWorkbook, bytes: Uint8Array) => void,
): GridWorkbook {
  const book = readGrid(bytes);
  complete(book, bytes);
  return book;
}

const largestFile = 10 * 1024 * 1024;

// --- Opening ------------------------------------------------------------------

/** Whether `loadCodePages` has to come before a file is read. */
export function needsCodePages(bytes: Uint8Array, extension: string): boolean {
  const kind = contentKind(bytes, extension);
  return kind === "dbf" || (kind === "xls" && isOldWorkbook(bytes));
}

/** `extension` is one of `spreadsheetImportFormats`. The file stays as it is. */
export function readSpreadsheetFormat(
  bytes: Uint8Array,
  extension: string,
  lookAt?: LookAt,
): WorkbookReadResult {
  switch (extension) {
    case "xlt":
      return readFile(bytes, "xls", {
        lookAt,
        reason:
          "Converted Excel 97–2003 template. Creates an independent XLSX workbook; values and supported formulas are imported. Formatting, charts, macros and advanced features may be omitted. The original file is unchanged.",
      });
    case "mht":
    case "mhtml":
      return readFile(readMhtml(bytes), "html", {
        lookAt,
        reason:
          "Converted single-file web table. Values from the supported HTML table are imported; other content and advanced features may be omitted. The original file is unchanged.",
      });
    default:
      return readFile(bytes, extension, { lookAt });
  }
}

function readFile(
  bytes: Uint8Array,
  extension: string,
  { lookAt, reason }: { lookAt?: LookAt | undefined; reason?: string },
): WorkbookReadResult {
  const isKnown = (spreadsheetImportFormats as readonly string[]).includes(extension);
  if (!isKnown || !(bytes instanceof Uint8Array) || bytes.length > largestFile)
    throw new Error("Unsupported spreadsheet format or file size.");
  const isPackage = latin(bytes.subarray(0, 4)) === "PK\x03\x04"; // texts may begin with "PK", too
  const files = isPackage ? checkedPackage(bytes) : undefined;
  const kind = files ? kindOfPackage(files) : contentKind(bytes, extension);
  if (kind === "xml" || kind === "html") refuseEntities(bytes);
  if (extension === "xml" && kind !== "xml")
    throw new Error("This is not an Excel 2003 XML workbook. The original file is unchanged.");
  const copy = importGrid(readers[kind](bytes, files), extension, lookAt);
  return reason ? { ...copy, reason } : copy;
}

function checkedPackage(bytes: Uint8Array): OfficeFiles {
  const files = readWorkbookPackage(bytes);
  for (const [name, part] of files)
    if (/\.xml$/i.test(name) && /<!(?:DOCTYPE|ENTITY)/i.test(latin(part))) failOverEntities();
  return files;
}

function kindOfPackage(files: OfficeFiles): ContentKind {
  const kind = packageKind(files);
  if (!kind) throw new Error("This package holds no workbook. The original file is unchanged.");
  return kind;
}

function refuseEntities(bytes: Uint8Array) {
  const text = latin(bytes);
  if (/<!ENTITY/i.test(text)) failOverEntities();
  for (const [declaration] of text.matchAll(/<!DOCTYPE\s[^>[]*\[?/gi))
    if (declaration.endsWith("[")) failOverEntities();
}

function failOverEntities(): never {
  throw new Error("XML entities are not supported.");
}

/** Markup is ASCII in every encoding that is read here. */
function latin(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString("latin1");
}

const readers: Record<ContentKind, GridFormat["read"]> = {
  xls: gridFormats.xls.read,
  xlsb: gridFormats.xlsb.read,
  ods: gridFormats.ods.read,
  xml: gridFormats.xml.read,
  // Under another name: many programs still call their reports .xls.
  xlsx: (bytes, files = readWorkbookPackage(bytes)) =>
    readGrid(withoutSharedFormulas(bytes, files)),
  html: readWebTables,
  slk: readSylk,
  dif: (bytes) => singleSheet(readDif(bytes)),
  prn: (bytes) => singleSheet(readPrn(bytes)),
  dbf: (bytes) => singleSheet(readDbf(bytes)),
  text: (bytes) => singleSheet(readPlainText(bytes)),
};

function singleSheet(sheet: GridSheet): GridWorkbook {
  return { sheets: [sheet], date1904: false, names: [] };
}

// --- Writing ------------------------------------------------------------------

/** `format` is a key of `spreadsheetFormats`. Some formats hold only the worksheet `sheetIndex`. */
export function writeSpreadsheetFormat(
  model: WorkbookModel,
  format: string,
  { sheetIndex = 0 }: { sheetIndex?: number } = {},
): Uint8Array {
  if (!spreadsheetFormats.has(format))
    throw new Error("Choose a supported spreadsheet export format.");
  return writers[format as SpreadsheetFormat](model, sheetIndex);
}

type Writer = (model: WorkbookModel, sheetIndex: number) => Uint8Array;

const writers: Record<SpreadsheetFormat, Writer> = {
  strictxlsx: strictWorkbook,
  strictxltx: (model) => officeTemplateKind(strictWorkbook(model), "workbook", true).bytes,
  xls: bookWriter("xls"),
  xlt: (...copy) => writeXlsTemplate(writers.xls(...copy)),
  xlsb: bookWriter("xlsb"),
  ods: bookWriter("ods"),
  xml: bookWriter("xml"),
  html: sheetWriter("html", writeWebTable),
  mhtml: (...copy) => writeMhtml(writers.html(...copy)),
  mht: (...copy) => writeMhtml(writers.html(...copy)),
  dif: sheetWriter("dif", writeDif),
  slk: sheetWriter("slk", writeSylk),
  prn: sheetWriter("prn", writePrn),
  dbf: sheetWriter("dbf", writeDbf),
};

function strictWorkbook(model: WorkbookModel): Uint8Array {
  return createStrictOffice(writeWorkbook(model), "workbook");
}

/** The whole workbook with its formulas. */
function bookWriter(format: keyof typeof gridFormats): Writer {
  return checked((model, _, after) => {
    if (format === "xml") assertLegacyNames(model);
    const bytes = gridFormats[format].write({ model, book: exportGrid(model, format, { after }) });
    if (format === "xls") assertKeepsFormulas(bytes, model);
    return bytes;
  });
}

/** The values of one worksheet. */
function sheetWriter(format: SpreadsheetFormat, write: (sheet: GridSheet) => Uint8Array): Writer {
  return checked((model, chosen, after) => {
    const { sheets, date1904 } = exportGrid(model, format, { sheets: [chosen], after });
    const [sheet] = sheets as [GridSheet];
    return write(date1904 ? countedFrom1900(sheet) : sheet);
  });
}

type CheckedWriter = (
  model: WorkbookModel,
  sheet: WorksheetModel,
  after: WorksheetEngine | undefined,
) => Uint8Array;

function checked(write: CheckedWriter): Writer {
  return (model, sheetIndex) => {
    const after = calculateValidWorkbook(model);
    const sheet = model.sheets[sheetIndex];
    if (!sheet) throw new Error("Choose a worksheet.");
    const bytes = write(model, sheet, after);
    if (bytes.length > largestFile) throw new Error("Converted output exceeds 10 MiB.");
    return bytes;
  };
}

function assertLegacyNames({ sheets, namedRanges = [] }: WorkbookModel) {
  for (const { cells } of sheets)
    for (const { formula } of Object.values(cells))
      if (formula) assertLegacyXmlFormulaNames(formula);
  for (const { formula } of namedRanges) if (formula) assertLegacyXmlFormulaNames(formula);
}

function assertKeepsFormulas(bytes: Uint8Array, { sheets }: WorkbookModel) {
  const written = readGrid(bytes);
  const isKept = sheets.every(({ cells }, index) =>
    Object.entries(cells).every(
      ([address, { formula }]) => !formula || written.sheets[index]!.cells.get(address)?.formula,
    ),
  );
  if (!isKept)
    throw new Error(
      "XLS export could not preserve every formula. Save an XLSX copy to keep your formulas and original file.",
    );
}
