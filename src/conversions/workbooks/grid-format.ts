// Where the spreadsheet library and our own readers and writers of a format meet. The
// library moves the cells; names, formulas and whatever else it leaves out or gets wrong
// is up to the format's own folder. Each format is a row in `spreadsheet-formats`.

import type { WorkbookModel } from "../../workbook/model/workbook-model";
import type { GridWorkbook } from "./grid-workbook";

export type GridFormat = {
  /**
   * Corrects and completes in place what the library read from `bytes`: formulas, names,
   * worksheet names, texts, number formats. Refuses with a sentence for the user. The cells
   * become the model's afterwards, where formulas that can't be calculated are dropped.
   */
  complete?(book: GridWorkbook, bytes: Uint8Array): void;
  /** Makes the whole file. Refuses with a sentence before anything is written anywhere. */
  write?(copy: WorkbookCopy, writeGrid: WriteGrid): Uint8Array;
  /** Makes a template of a file that `write` made. Only for XLS. */
  asTemplate?(bytes: Uint8Array): Uint8Array;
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
