// What the user has chosen on the screen of a workbook. None of it is stored.

import type { ReactNode } from "react";
import type { DelimitedOptions, PrintOptions } from "../../../core/bridge/commands";
import type { PrintMode } from "../editor-props";

export type TabName =
  | "File"
  | "Home"
  | "Insert"
  | "Page Layout"
  | "Formulas"
  | "Data"
  | "Review"
  | "View"
  | "Developer";

export type WorkbookView = {
  ribbonTab: TabName;
  /** At most one is open. Whoever opens it makes it. */
  dialog: ReactNode;
  analysisPanel: boolean;
  /** Whether sorts keep the first row. */
  sortHeading: boolean;
  findText: string;
  print: { mode: PrintMode; scope: "sheet" | "selection" } & Required<
    Pick<PrintOptions, "paper" | "landscape" | "gridlines">
  >;
  export: { format: string; scope: "sheet" | "selection" } & Required<
    Pick<DelimitedOptions, "visibleOnly" | "protectFormulas">
  >;
};

export const firstView: WorkbookView = {
  ribbonTab: "Home",
  dialog: null,
  analysisPanel: false,
  sortHeading: true,
  findText: "",
  print: { mode: "preview", scope: "sheet", paper: "Letter", landscape: false, gridlines: true },
  export: { format: "csv", scope: "sheet", visibleOnly: false, protectFormulas: true },
};
