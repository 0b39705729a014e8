// Adds tables and charts to a worksheet, and renews summaries.

import { reservedWorkbookName } from "../../../formula/identifiers";
import { pivotSummary } from "../../analysis/pivot-summary";
import { checkChartValues, validateAnalysis } from "../../analysis/validate-analysis";
import type { WorksheetChart, WorksheetTable } from "../../model/analysis";
import type { WorkbookModel } from "../../model/workbook-model";
import { withHeadingTexts } from "../tables/heading-texts";
import { withSheet } from "../with-sheet";

export function addWorksheetTable(
  model: WorkbookModel,
  sheetIndex: number,
  ref: string,
  name: string,
): WorkbookModel {
  const table: WorksheetTable = { name, ref };
  const withTable = withSheet(model, sheetIndex, (sheet) => ({
    ...sheet,
    tables: [...(sheet.tables ?? []), table],
  }));
  // Other programs repair files with such tables. Older workbooks that have one still open.
  if (typeof name === "string" && reservedWorkbookName(name))
    throw new Error("Use unique table names, beginning with a letter.");
  const edited = withHeadingTexts(withTable, sheetIndex);
  validateAnalysis(edited);
  return edited;
}

export function addWorksheetChart(
  model: WorkbookModel,
  sheetIndex: number,
  ref: string,
  type: WorksheetChart["type"],
  name: string,
): WorkbookModel {
  const chart: WorksheetChart = { type, name, ref };
  const edited = withSheet(model, sheetIndex, (sheet) => ({
    ...sheet,
    charts: [...(sheet.charts ?? []), chart],
  }));
  validateAnalysis(edited);
  checkChartValues(edited, sheetIndex, chart);
  return edited;
}

export function removeWorksheetChart(
  model: WorkbookModel,
  sheetIndex: number,
  chartIndex: number,
): WorkbookModel {
  return withSheet(model, sheetIndex, (sheet) => ({
    ...sheet,
    charts: (sheet.charts ?? []).toSpliced(chartIndex, 1),
  }));
}

/** Makes the summary in columns A and B again from the cells as they are now. */
export function refreshPivotSummary(model: WorkbookModel, sheetIndex: number): WorkbookModel {
  const summary = model.sheets[sheetIndex];
  if (!summary?.pivotSource) throw new Error("Choose a worksheet.");
  const { sheet, ref, ...options } = summary.pivotSource;
  const others = { ...model, sheets: model.sheets.toSpliced(sheetIndex, 1) };
  const source = others.sheets.findIndex(({ name }) => name === sheet);
  if (source < 0)
    throw new Error("The source worksheet was removed. The saved summary is preserved.");
  const { sheets } = pivotSummary(others, source, ref, { ...options, name: summary.name });
  const beside = Object.entries(summary.cells).filter(([address]) => !/^[AB][0-9]/.test(address));
  const cells = { ...sheets.at(-1)!.cells, ...Object.fromEntries(beside) };
  return withSheet(model, sheetIndex, () => ({ ...summary, cells }));
}
