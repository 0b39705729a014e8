// The parts of the screen, from top to bottom. Each is one line here and reads the open
// workbook.

import type { ComponentType } from "react";
import { CalculationAlert } from "./calculation-alert";
import { FormulaBar } from "./formula-bar";
import { WorksheetGrid } from "./grid/worksheet-grid";
import { AnalysisPanel } from "./ribbon/analysis-panel";
import { SpreadsheetRibbon } from "./ribbon/spreadsheet-ribbon";
import { SheetTabs } from "./sheet-tabs";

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
