// Range.DataSeries: continues each row or column of a range from its first cell.

import { createWorkbookEngine } from "../../../calculation/workbook-engine";
import { areaText } from "../../../formula/cell-area";
import { type CellPosition, cellName, type CellRectangle } from "../../../formula/cell-address";
import { autoFillWorksheet } from "../../../workbook/fill/autofill-worksheet";
import { worksheetFillArea } from "../../../workbook/fill/fill-area";
import { copiedCells, formattedCell } from "../../../workbook/fill/filled-cells";
import { type Orientation, rangeLanes } from "../../../workbook/fill/lanes";
import { calculatedSeed, checkedSeriesNumber } from "../../../workbook/fill/series-numbers";
import { seriesWorksheet, type SeriesOptions } from "../../../workbook/fill/series-worksheet";
import { trendWorksheet } from "../../../workbook/fill/trend-worksheet";
import { hasContent } from "../../../workbook/edits/cells/with-cells";
import { withSheet } from "../../../workbook/edits/with-sheet";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { coerceNumeric, numericNumber } from "../../runtime/values/conversions";
import { isDate } from "../../runtime/values/dates";
import { VbaError, vbaFailure } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";
import { withMacroErrors } from "./macro-errors";
import { dateToWorksheet } from "./worksheet-value";

type SeriesType = "linear" | "growth" | "date" | "autofill";

const types = new Map<number, SeriesType>([
  [-4132, "linear"],
  [2, "growth"],
  [3, "date"],
  [4, "autofill"],
]);
const units = ["day", "weekday", "month", "year"] as const;
const mostStored = 20_000;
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
  const { sheets } = model;
  const engine = createWorkbookEngine(sheets, sheets[index]!.name, model);
  const { type, step, stop } = series;
  let filled = model;
  let block: Lane[] = []; // neighbours that are filled at once, since each fill copies all cells
  const fillBlock = () => {
    const options = { ...seriesOptions(series), onCell };
    if (block.length > 0) filled = seriesWorksheet(filled, index, blockText(block), options);
    block = [];
  };
  for (const lane of rangeLanes(area, series.orientation)) {
    const first = cellName(lane[0]!.row, lane[0]!.col);
    const seed = calculatedSeed(sheets[index]!.cells[first], first, engine, errorRefusal);
    const isLeft = seed === undefined || (type === "growth" && seed === 0 && stop !== undefined);
    if (!isLeft && !(type === "growth" && step < 0)) block.push(lane);
    else {
      fillBlock();
      if (!isLeft) filled = withAlternatingGrowth(filled, index, lane, seed, step, onCell);
    }
  }
  fillBlock();
  if (Object.keys(filled.sheets[index]!.cells).length > mostStored)
    throw new Error("DataSeries exceeds 20,000 stored cells.");
  return filled;
}

const blockText = (lanes: readonly Lane[]) =>
  areaText({ start: lanes[0]![0]!, end: lanes.at(-1)!.at(-1)! });

function seriesOptions({ orientation, type, step, stop, unit }: Series): SeriesOptions {
  return {
    orientation,
    type: type as Exclude<SeriesType, "autofill">,
    step,
    unit,
    ...(stop !== undefined && { stop }),
  };
}

/** Every number has the other sign than the one before it. */
function withAlternatingGrowth(
  model: WorkbookModel,
  index: number,
  lane: Lane,
  seed: number,
  step: number,
  onCell: () => void,
): WorkbookModel {
  return withSheet(model, index, (sheet) => {
    const [first, ...others] = lane.map(({ row, col }) => cellName(row, col));
    const cells = copiedCells(sheet.cells);
    let value = seed;
    for (const address of others) {
      onCell();
      value = checkedSeriesNumber(value * step);
      cells[address] = formattedCell({ value }, cells[first!]?.format);
    }
    return { ...sheet, cells };
  });
}
