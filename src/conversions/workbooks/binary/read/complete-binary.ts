// Completes what the spreadsheet library read from a binary workbook.

import { isCompoundFile } from "../../../../core/office/compound/read-compound";
import type { OfficeFiles } from "../../../../core/office/office-files";
import { rewriteFormula } from "../../../../formula/formula-scanner";
import type { GridWorkbook } from "../../grid-workbook";
import { xlsWorkbookStream } from "../../xls/xls-records";
import { binaryNames, repairFormulas } from "./binary-name-references";
import { readXlsBook, xlsFormulas } from "./read-xls-book";
import { readXlsbBook, xlsbFormulas } from "./read-xlsb-book";

export function completeXlsb(grid: GridWorkbook, files: OfficeFiles): void {
  // Both reads below get this list in grid order, so a sheet's index in the book and in a stored
  // formula is also its index in `grid.sheets`.
  const sheets = grid.sheets.map(({ name }) => name);
  const book = readXlsbBook(files, sheets);
  grid.names = binaryNames(book);
  // Handed over as a function: no cell formula is read from the package unless the repair calls
  // it.
  repairFormulas(grid, book, () => xlsbFormulas(files, sheets));
}

export function completeXls(grid: GridWorkbook, bytes: Uint8Array): void {
  // Bytes that aren't a compound file have no stream to look in, so they end in `quoteSheets`,
  // like books whose version isn't the current one.
  const stream = isCompoundFile(bytes) ? xlsWorkbookStream(bytes).bytes : undefined;
  const book = stream && readXlsBook(stream);
  if (!book) return quoteSheets(grid); // from before 1997, with other records
  grid.names = binaryNames(book);
  repairFormulas(grid, book, () => xlsFormulas(stream, book));
}

function quoteSheets({ sheets }: GridWorkbook): void {
  for (const { cells } of sheets)
    for (const cell of cells.values())
      if (cell.formula?.includes("!")) cell.formula = withQuotedSheets(cell.formula);
}

/** The library leaves out the quotes around names such as 1996. */
export function withQuotedSheets(formula: string): string {
  return rewriteFormula(formula, {
    word(start, end) {
      const name = formula.slice(start, end);
      // `1996` before `!` gets quotes; in `1996Q1!$A$1*1996` the second number stays, because no
      // `!` follows it.
      return formula[end] === "!" && /^\d/.test(name) ? { end, text: `'${name}'` } : undefined;
    },
  });
}
