// The parts of the screen, from top to bottom. Each is one line here and reads the open
// workbook.

import type { ComponentType } from "react";
import { AnalysisPanel } from "./analysis/analysis-panel";
import { WorksheetGrid } from "./grid/worksheet-grid";
import { SpreadsheetRibbon } from "./ribbon/spreadsheet-ribbon";
import { SheetTabs } from "./sheet-tabs";
import { FormulaBar } from "./typing/formula-bar";
import { CalculationAlert } from "./values/calculation-alert";

export const spreadsheetParts: {
  Ribbon: ComponentType; // with its tabs
  FormulaBar: ComponentType;
  AnalysisPanel: ComponentType;
  Grid: ComponentType;
  CalculationAlert: ComponentType;
  SheetTabs: ComponentType;
} = {
  Ribbon: SpreadsheetRibbon,
  FormulaBar,
  AnalysisPanel,
  Grid: WorksheetGrid,
  CalculationAlert,
  SheetTabs,
};
