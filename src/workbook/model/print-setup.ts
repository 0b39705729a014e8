// How a worksheet is printed.

export type WorksheetPrintSetup = {
  paper: string; // a name of the paper table, such as "A4"
  landscape: boolean;
  top: number; // margins in inches
  right: number;
  bottom: number;
  left: number;
  header: string; // plain text, centred
  footer: string;
  pageNumbers: boolean; // after the footer's text
  gridlines: boolean;
  headings: boolean;
  horizontalCentered: boolean;
  verticalCentered: boolean;
  pageOrder: "downThenOver" | "overThenDown";
  area: string; // a range, or empty for the used cells
  repeatRows: string; // such as "1:2", or empty
  repeatColumns: string; // such as "A:B", or empty
  rowBreaks: number[]; // the rows, from 1, that start a page
  columnBreaks: string[]; // the columns that start a page
  scaling: PrintScaling;
};

export type PrintScaling = {
  mode: "percent" | "fit";
  percent: number;
  wide: number; // pages; 0 for no limit
  tall: number;
};

/** As a worksheet keeps it: worksheetPrintSetup fills in what is missing. */
export type StoredPrintSetup = Partial<Omit<WorksheetPrintSetup, "scaling">> & {
  scaling?: Pick<PrintScaling, "mode"> & Partial<PrintScaling>;
};
