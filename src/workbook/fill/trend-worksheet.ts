// Replaces the cells of each row or column by the trend of the numbers in it, those
// that it started from included.

import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { cellName } from "../../formula/cell-address";
import type { WorkbookModel } from "../model/workbook-model";
import { type FillProgress, worksheetFillArea } from "./fill-area";
import { copiedCells, formattedCell, withFilledCells } from "./filled-cells";
import { type Orientation, rangeLanes } from "./lanes";
import { calculatedSeed, fitSeries, type SeriesPoint } from "./series-numbers";

export type TrendOptions = FillProgress & {
  orientation?: Orientation;
  type?: "linear" | "growth";
  copyFormat?: boolean; // from the first cell of each row or column; else each keeps its own
};

const errorRefusal = "Fitting a trend through worksheet error cells is not implemented yet.";

export function trendWorksheet(
  model: WorkbookModel,
  index: number,
  ref: string,
  { orientation = "columns", type = "linear", copyFormat = true, onCell }: TrendOptions = {},
): WorkbookModel {
  if (
    !["rows", "columns"].includes(orientation) ||
    !["linear", "growth"].includes(type) ||
    typeof copyFormat !== "boolean"
  )
    throw new Error("Choose a row/column linear or growth trend.");
  const { area, sheet } = worksheetFillArea(model, index, ref);
  const engine = createWorksheetEngine(model, sheet.name);
  const cells = copiedCells(sheet.cells);
  for (const lane of rangeLanes(area, orientation)) {
    const addresses = lane.map(({ row, col }) => cellName(row, col));
    const points: SeriesPoint[] = [];
    addresses.forEach((address, x) => {
      const y = calculatedSeed(sheet.cells[address], address, engine, errorRefusal);
      if (y !== undefined) points.push({ x, y });
    });
    if (!hasTrend(points, type)) continue;
    const trend = fitSeries(points, type === "growth");
    addresses.forEach((address, x) => {
      onCell?.();
      const { format } = sheet.cells[copyFormat ? addresses[0] : address] ?? {};
      cells[address] = formattedCell({ value: trend(x) }, format);
    });
  }
  return withFilledCells(model, index, cells, "Trend");
}

/** An exponential curve never reaches zero. */
function hasTrend(points: readonly SeriesPoint[], type: "linear" | "growth"): boolean {
  if (type === "growth" && points.length > 1) return points.every(({ y }) => y > 0);
  return points.length > 0;
}
