// A name that stands for a range, a constant or a calculation in formulas, rules
// and macros. It has either a `ref` or a `formula`.

export type WorkbookName = {
  name: string;
  scope?: string; // the worksheet that alone sees the name; absent or empty: all do
  sheet: string; // holds the range, or calculates the formula
  ref?: string; // upper-case without "$", or "#REF!" once its cells were deleted
  formula?: string; // with its "="; parts without "$" are kept as seen from A1
  hidden?: boolean;
  comment?: string;
  binaryDeleted?: true; // keeps the place of a deleted name in older file formats
  sourceNameId?: number; // which name of the imported package this one came from
};
