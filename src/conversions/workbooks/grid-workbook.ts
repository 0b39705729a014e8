// A workbook between a file and the model: what the older formats can hold, and no more.
// An import reads a file into this record and makes the model from it; an export goes the
// other way, with the values that the formulas have now.

import type { CellRectangle } from "../../formula/cell-address";

export type GridWorkbook = {
  sheets: GridSheet[]; // in tab order
  date1904: boolean;
  names: ConvertedNameRecord[];
  lacksFormulas?: true; // all cells have their values alone
};

export type GridSheet = {
  name: string;
  cells: Map<string, GridCell>; // by address, such as "B12"
  merges: CellRectangle[];
  columnWidths: Map<number, number>; // by column from 0, in characters
};

export type GridCell = GridValue & {
  formula?: string; // as people write it, without "="
  inArray?: true; // the formula gives the values of several cells, or of one from lists
  formatCode?: string; // absent: General
  /** The compiled formula as an XLS file stores it, with its length. Only for writing XLS. */
  tokens?: Uint8Array;
};

/** Of a formula cell, the last result. */
export type GridValue =
  | { type: "number"; value: number }
  | { type: "text"; value: string }
  | { type: "boolean"; value: boolean }
  | { type: "error"; value: string } // such as "#N/A"
  | { type: "blank"; value?: undefined }; // has a format, or begins merged cells

/** A defined name. The fields are called as in the formats that introduced them. */
export type ConvertedNameRecord = {
  Name: string;
  Ref: string | number | boolean; // A1 formula text without "="; a leading one is tolerated
  Sheet?: number; // the only worksheet that sees the name, from 0; absent: all do
  Flags?: number; // of a binary name record: 0x1 hidden, 0xE a macro, 0x20000 a newer function
  Hidden?: true;
  Comment?: string;
  Deleted?: true; // keeps the place of a name without a definition
};
