// What a chart draws, read from its cells at this moment.

import type { FormulaValue } from "../../formula/types";
import type { WorksheetChart } from "../model/analysis";
import type { WorkbookModel } from "../model/workbook-model";
import { RangeReader } from "./range-rows";
import { valueNames } from "./value-text";

export type ChartData = {
  labels: string[]; // one for each data row
  series: ChartSeries[]; // from left to right
};

export type ChartSeries = {
  name: string;
  values: (number | null)[]; // one for each label; null is a gap, for what can't be drawn
};

/** With a reader of the same workbook, charts share what was calculated for them. */
export function chartData(
  model: WorkbookModel,
  sheetIndex: number,
  { type, ref }: Pick<WorksheetChart, "type" | "ref">,
  reader = new RangeReader(model),
): ChartData {
  const [headings = [], ...rows] = reader.read(sheetIndex, ref);
  const nameOf = valueNames(model, sheetIndex, ref);
  return {
    labels: rows.map((row, at) => nameOf(row[0], at + 1, 0)),
    series: headings.slice(1).map((heading, at) => ({
      name: nameOf(heading, 0, at + 1),
      values: rows.map((row) => drawnNumber(row[at + 1], type)),
    })),
  };
}

function drawnNumber(value: FormulaValue | undefined, type: WorksheetChart["type"]) {
  const hasShape = typeof value === "number" && (type !== "pie" || value >= 0);
  return hasShape ? value : null;
}
