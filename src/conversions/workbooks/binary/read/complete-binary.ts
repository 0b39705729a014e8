// Completes what the spreadsheet library read from a binary workbook.

import { isCompoundFile } from "../../../../core/office/compound/read-compound";
import { validateOfficeArchive } from "../../../../core/office/zip/read-archive";
import type { GridWorkbook } from "../../grid-workbook";
import { xlsWorkbookStream } from "../../xls/xls-records";
import { binaryNames, repairFormulas } from "./binary-name-references";
import { readXlsBook, xlsFormulas } from "./read-xls-book";
import { readXlsbBook, xlsbFormulas } from "./read-xlsb-book";

export function completeXlsb(grid: GridWorkbook, bytes: Uint8Array): void {
  const files = validateOfficeArchive(bytes);
  const sheets = grid.sheets.map(({ name }) => name);
  const book = readXlsbBook(files, sheets);
  grid.names = binaryNames(book);
  repairFormulas(grid, book, () => xlsbFormulas(files, sheets));
}

/** Workbooks from before 1997 stay as the library reads them. */
export function completeXls(grid: GridWorkbook, bytes: Uint8Array): void {
  if (!isCompoundFile(bytes)) return;
  const stream = xlsWorkbookStream(bytes).bytes;
  const book = readXlsBook(stream);
  if (!book) return;
  grid.names = binaryNames(book);
  repairFormulas(grid, book, () => xlsFormulas(stream, book));
}
