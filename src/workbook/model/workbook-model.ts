// A spreadsheet while it is open: one plain, JSON-shaped record that travels
// between processes, into drafts and into files as it stands. It never changes in
// place: an edit returns a new record that shares what did not change.
//
// A field is absent only when its key is missing, so leave keys out instead of
// setting them to undefined or null. Fields that are not named here stay in the
// record. validateWorkbook holds the limits.

import type { AutoFilter, ConditionalFormatRule, ValidationRule } from "./data-rules";
import type { PivotSource, WorksheetChart, WorksheetTable } from "./analysis";
import type { StoredPrintSetup } from "./print-setup";
import type { WorkbookName } from "./workbook-name";

export type WorkbookModel = {
  kind: "workbook";
  sheets: WorksheetModel[]; // in tab order, at least one
  namedRanges?: WorkbookName[];
  date1904?: boolean; // serial dates count from 1904, not from 1900
  defaultFormat?: Pick<CellFormat, "font" | "size">; // of another program: of cells without one
  worksheetNameEditVersion?: number; // worksheet renames made in the editor or by macros
  structureEditVersion?: number; // rows, columns and sheets inserted or deleted in the editor
};

export type WorksheetModel = {
  name: string;
  cells: Record<string, WorksheetCell>; // by address, such as "B12"
  columnWidths?: Record<string, number>; // by column letters, in characters
  rowHeights?: Record<string, number>; // by row number from 1, in points
  merges?: string[]; // each one row high
  freezeTopRow?: boolean; // stored files may hold any value here: test it as a condition
  defaultRowHeight?: number; // in points
  defaultColumnWidth?: number; // in characters
  defaultRowHeightManual?: boolean;
  printSetup?: StoredPrintSetup; // read it through worksheetPrintSetup
  printLayoutUnsupported?: string[]; // print features that only the imported package keeps
  validations?: ValidationRule[];
  conditionalFormats?: ConditionalFormatRule[];
  autoFilter?: AutoFilter;
  tables?: WorksheetTable[];
  charts?: WorksheetChart[];
  pivotSource?: PivotSource; // on a summary sheet; arrives unchecked
  cutCells?: string; // a range, only while an edit is made: see edits/cells/cut-cells
};

export type CellValue = string | number | boolean;

export type WorksheetCell = {
  value?: CellValue; // of a formula cell, the last result
  type?: CellType; // arrives unchecked, except for "error"
  formula?: string; // with its "="; the empty text counts as none
  format?: CellFormat;
  note?: CellNote;
};

export type CellType = "text" | "number" | "boolean" | "error";

export type CellFormat = {
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  color?: string; // colours are "#" and six hexadecimal digits
  fill?: string;
  font?: string; // "Arial" when absent
  size?: number; // in points, 11 when absent
  align?: "left" | "center" | "right" | "justify";
  wrap?: boolean;
  numberFormat?: NumberFormatCategory; // "general" when absent
  formatCode?: string; // with "custom" only
};

export type NumberFormatCategory =
  | "general"
  | "number"
  | "currency"
  | "accounting"
  | "percent"
  | "date"
  | "time"
  | "datetime"
  | "fraction"
  | "scientific"
  | "text"
  | "custom";

export type CellNote = { author: string; text: string };

/** What the "new" command starts from: a fresh record on every call. */
export function blankWorkbook(): WorkbookModel {
  return {
    kind: "workbook",
    sheets: [{ name: "Sheet1", cells: {}, columnWidths: {}, merges: [], freezeTopRow: false }],
  };
}
