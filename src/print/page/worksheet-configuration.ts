// What the page of a worksheet tells the script that divides it into pages. Lengths are
// pixels of 1/96 inch, rows and columns count from 0.

import type { PrintScaling, WorksheetPrintSetup } from "../../workbook/model/print-setup";

/** The index of the headings: of the column with row numbers and the row with letters. */
export const headingIndex = -1;

export type WorksheetPrintConfiguration = {
  columns: { index: number; width: number }[]; // from left to right
  repeatColumns: number[]; // at the left of every page
  headings: boolean;
  pageOrder: WorksheetPrintSetup["pageOrder"];
  horizontalCentered: boolean;
  verticalCentered: boolean;
  merges: { first: number; last: number }[]; // columns of merged cells
  rowBreaks: number[]; // the rows and columns that begin a page
  columnBreaks: number[];
  scaling: PrintScaling;
  pageWidth: number; // within the margins
  pageHeight: number;
};
