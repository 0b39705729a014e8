// What a chart draws, read from its cells at this moment.

import { cellName, dataRange } from "../../formula/cell-address";
import type { FormulaValue } from "../../formula/types";
import { formatCellValue } from "../formats/format-cell-value";
import { isDateNumberFormat } from "../formats/number-format";
import type { WorksheetChart } from "../model/analysis";
import type { WorkbookModel } from "../model/workbook-model";
import { RangeReader } from "./range-rows";

export type ChartData = {
  labels: string[]; // one for each data row
  series: ChartSeries[]; // from left to right
};

export type ChartSeries = {
  name: string;
  values: (number | null)[]; // one for each label; null is a gap
};

/** With a reader of the same workbook, charts share what was calculated for them. */
export function chartData(
  model: WorkbookModel,
  sheetIndex: number,
  { ref }: Pick<WorksheetChart, "ref">,
  reader = new RangeReader(model),
): ChartData {
  const [headings = [], ...rows] = reader.read(sheetIndex, ref);
  const { start } = dataRange(ref);
  const { cells } = model.sheets[sheetIndex]!;

  /** A date is named as its cell shows it; its number would tell nobody anything. */
  function nameOf(value: FormulaValue, row: number, column: number): string {
    const format = cells[cellName(start.row + row, start.col + column)]?.format;
    return typeof value === "number" && isDateNumberFormat(format)
      ? formatCellValue(value, format, { date1904: model.date1904 === true })
      : valueText(value);
  }

  return {
    labels: rows.map((row, at) => nameOf(row[0]!, at + 1, 0)),
    series: headings.slice(1).map((heading, at) => ({
      name: nameOf(heading, 0, at + 1),
      values: rows.map((row) => numberOrGap(row[at + 1])),
    })),
  };
}

/** The text of a cell's value without its format, as headings and groups show it. */
export function valueText(value: FormulaValue | undefined): string {
  return String(value ?? "");
}

function numberOrGap(value: FormulaValue | undefined): number | null {
  return typeof value === "number" ? value : null;
}
