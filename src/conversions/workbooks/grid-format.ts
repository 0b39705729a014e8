// What a format with live formulas has to do. Each is a row in `spreadsheet-formats`. The
// spreadsheet library moves the cells of the binary ones; names, formulas and whatever else it
// leaves out or gets wrong is up to the format's own folder.

import type { OfficeFiles } from "../../core/office/office-files";
import type { WorkbookModel } from "../../workbook/model/workbook-model";
import type { GridWorkbook } from "./grid-workbook";

export type GridFormat = {
  /**
   * Everything that a file holds: cells, formulas, names, number formats. Refuses with a sentence
   * for the user. The cells become the model's afterwards, where formulas that can't be
   * calculated are dropped. `files` are the parts of a package, where they are unpacked already.
   */
  read(bytes: Uint8Array, files?: OfficeFiles): GridWorkbook;
  /** Makes the whole file. Refuses with a sentence before anything is written anywhere. */
  write(copy: WorkbookCopy): Uint8Array;
};

export type WorkbookCopy = {
  /** Has passed the gate. */
  model: WorkbookModel;
  /**
   * The model's cells with the values of their formulas, and its names in the model's order.
   * Belongs to the writer: hand the library what it needs, which may differ from this.
   */
  book: GridWorkbook;
};

/**
 * The library's file of this workbook, without names; packages aren't compressed yet. For XLS
 * it puts `tokens` into the formula records, and writes only the first 255 characters of texts
 * and a single record of merged cells, which has room for 1,026: leave longer ones out and
 * write them yourself.
 */
export type WriteGrid = (book: GridWorkbook) => Uint8Array;
