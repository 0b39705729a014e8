// Range.DataSeries: continues each row or column of a range from its first cell.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { areaText } from "../../../formula/cell-area";
import { type CellPosition, cellName, type CellRectangle } from "../../../formula/cell-address";
import { autoFillWorksheet } from "../../../workbook/fill/autofill-worksheet";
import { worksheetFillArea } from "../../../workbook/fill/fill-area";
import { copiedCells, formattedCell, withFilledCells } from "../../../workbook/fill/filled-cells";
import { type Orientation, rangeLanes } from "../../../workbook/fill/lanes";
import { calculatedSeed, checkedSeriesNumber } from "../../../workbook/fill/series-numbers";
import { seriesWorksheet, type SeriesOptions } from "../../../workbook/fill/series-worksheet";
import { trendWorksheet } from "../../../workbook/fill/trend-worksheet";
import { hasContent } from "../../../workbook/edits/cells/with-cells";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { coerceNumeric, numericNumber } from "../../runtime/values/conversions";
import { isDate } from "../../runtime/values/dates";
import { VbaError, vbaFailure } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";
import { withMacroErrors } from "../macro-errors";
import { dateToWorksheet } from "./worksheet-value";

type SeriesType = "linear" | "growth" | "date" | "autofill";

const types = new Map<number, SeriesType>([
  [-4132, "linear"],
  [2, "growth"],
  [3, "date"],
  [4, "autofill"],
]);
const units = ["day", "weekday", "month", "year"] as const;
const errorRefusal = "DataSeries of worksheet error cells is not implemented yet.";

/** A row or column of the range. */
type Lane = readonly CellPosition[];

type Series = {
  orientation: Orientation;
  type: SeriesType;
  isTrend: boolean;
  unit: (typeof units)[number];
  step: number;
  stop: number | undefined;
};

export function vbaDataSeries(
  model: WorkbookModel,
  index: number,
  ref: string,
  args: readonly VbaValue[],
  onCell: () => void,
): WorkbookModel {
  if (args.length > 6) throw new VbaError(450);
  const type = types.get(longOr(args[1], -4132));
  if (!type) throw new VbaError(1004, "Choose a supported DataSeries type.");
  const { area } = worksheetFillArea(model, index, ref);
  const series = readSeries(model, type, area, args);
  return withMacroErrors(/not implemented|not supported|exceeds|limit/i, () => {
    if (type === "autofill") return continued(model, index, area, series, onCell);
    if (!series.isTrend) return withSeries(model, index, area, series, onCell);
    const { orientation } = series;
    return trendWorksheet(model, index, ref, { orientation, type: type as "linear", onCell });
  });
}

// --- Arguments ------------------------------------------------------------------

const longOr = (value: VbaValue, fallback: number) =>
  value === undefined ? fallback : coerceNumeric("long", value).value;

function readSeries(
  model: WorkbookModel,
  type: SeriesType,
  area: CellRectangle,
  [rowcol, , date, step, stop, trend]: readonly VbaValue[],
): Series {
  const orientation = chosenOrientation(rowcol, area);
  const isTrend = type !== "autofill" && isTrue(trend);
  if (type === "date" && isTrend)
    throw vbaFailure("Chronological DataSeries trend fitting is not implemented yet.");
  const unit = type === "date" ? units[longOr(date, 1) - 1] : "day";
  if (!unit) throw new VbaError(1004, "Choose a supported DataSeries date unit.");
  if (type === "autofill" || isTrend)
    return { orientation, type, isTrend, unit, step: 1, stop: undefined };

  const by = step === undefined ? 1 : numericNumber(step);
  const end = stop === undefined ? undefined : stopNumber(stop, model.date1904 === true);
  if (by === 0 && unit !== "weekday")
    throw new VbaError(1004, "DataSeries requires a nonzero step.");
  if (type === "growth" && by < 0 && end !== undefined)
    throw vbaFailure("Growth DataSeries with a negative step and Stop is not implemented yet.");
  return { orientation, type, isTrend, unit, step: by, stop: end };
}

/** The longer way of the area, unless the macro says. */
function chosenOrientation(rowcol: VbaValue, { start, end }: CellRectangle): Orientation {
  if (rowcol === undefined) return end.row - start.row <= end.col - start.col ? "rows" : "columns";
  const chosen = ([, "rows", "columns"] as const)[longOr(rowcol, 0)];
  if (!chosen) throw new VbaError(1004, "Use xlRows or xlColumns for DataSeries.");
  return chosen;
}

function isTrue(value: VbaValue): boolean {
  if (value === undefined) return false;
  return typeof value === "boolean" ? value : numericNumber(value) !== 0;
}

const stopNumber = (stop: VbaValue, date1904: boolean) =>
  isDate(stop) ? dateToWorksheet(stop, date1904) : numericNumber(stop);

// --- Series ---------------------------------------------------------------------

/** Goes on from everything up to the last line that holds something. */
function continued(
  model: WorkbookModel,
  index: number,
  area: CellRectangle,
  { orientation }: Series,
  onCell: () => void,
): WorkbookModel {
  const { cells } = model.sheets[index]!;
  const lanes = rangeLanes(area, orientation);
  const isFilled = ({ row, col }: CellPosition) => hasContent(cells[cellName(row, col)]);
  const last = Math.max(...lanes.map((lane) => lane.findLastIndex(isFilled)));
  if (last < 0 || last === lanes[0]!.length - 1) return model;
  const source = { start: area.start, end: lanes.at(-1)![last]! };
  return autoFillWorksheet(model, index, areaText(source), areaText(area), { onCell });
}

function withSeries(
  model: WorkbookModel,
  index: number,
  area: CellRectangle,
  series: Series,
  onCell: () => void,
): WorkbookModel {
  const sheet = model.sheets[index]!;
  const engine = createWorksheetEngine(model, sheet.name);
  const { type, stop } = series;
  const cells = copiedCells(sheet.cells);
  for (const lane of rangeLanes(area, series.orientation)) {
    const first = cellName(lane[0]!.row, lane[0]!.col);
    const value = calculatedSeed(sheet.cells[first], first, engine, errorRefusal);
    if (value === undefined || (type === "growth" && value === 0 && stop !== undefined)) continue;
    const seed = formattedCell({ value }, sheet.cells[first]!.format);
    for (const [address, cell] of laneCells(model, lane, seed, series, onCell))
      if (address !== first) cells[address] = cell;
  }
  return withFilledCells(model, index, cells, "DataSeries");
}

/** The series of one row or column. It is filled alone: each fill copies all cells it is given. */
function laneCells(
  model: WorkbookModel,
  lane: Lane,
  seed: WorksheetCell,
  { orientation, type, step, stop, unit }: Series,
  onCell: () => void,
): [address: string, cell: WorksheetCell][] {
  const addresses = lane.map(({ row, col }) => cellName(row, col));
  if (type === "growth" && step < 0) return alternatingGrowth(addresses, seed, step, onCell);
  const sheets = [{ name: "Series", cells: { [addresses[0]!]: seed } }];
  const options: SeriesOptions = {
    orientation,
    type: type as Exclude<SeriesType, "autofill">,
    step,
    unit,
    ...(stop !== undefined && { stop }),
    onCell,
  };
  const ref = areaText({ start: lane[0]!, end: lane.at(-1)! });
  return Object.entries(seriesWorksheet({ ...model, sheets }, 0, ref, options).sheets[0]!.cells);
}

/** Every number has the other sign than the one before it. */
function alternatingGrowth(
  addresses: readonly string[],
  { value, format }: WorksheetCell,
  step: number,
  onCell: () => void,
): [string, WorksheetCell][] {
  let last = value as number;
  return addresses.slice(1).map((address) => {
    onCell();
    last = checkedSeriesNumber(last * step);
    return [address, formattedCell({ value: last }, format)];
  });
}
