// Tables, charts and summaries. They keep no values of their own: headings, labels
// and numbers are read from the cells whenever they are needed.

export type WorksheetTable = {
  name: string;
  ref: string; // a heading row and at least one data row
};

export type WorksheetChart = {
  type: "bar" | "line" | "pie"; // bars stand upright
  name: string; // the title
  ref: string; // labels in the first column, names of the series in the first row
};

/** Where a summary sheet came from, so that it can be made again. */
export type PivotSource = {
  sheet: string;
  ref: string; // the first row holds headings
  rowField: number; // columns of the range, counted from 0
  valueField: number;
  aggregate: PivotAggregate;
};

export type PivotAggregate = "sum" | "count" | "average" | "min" | "max";
