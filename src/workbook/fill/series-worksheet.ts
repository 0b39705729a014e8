// Continues each row or column of a range from its first cell by a step, up to an
// optional stop: numbers by adding or multiplying, dates by units of the calendar.

import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { cellName } from "../../formula/cell-address";
import type { FormulaValue, WorksheetEngine } from "../../formula/types";
import { isNumberText } from "../model/number-text";
import type { WorkbookModel, WorksheetCell } from "../model/workbook-model";
import { type FillProgress, worksheetFillArea } from "./fill-area";
import { copiedCells, formattedCell, withFilledCells } from "./filled-cells";
import { type Orientation, rangeLanes } from "./lanes";
import { dateParts2, type DateUnit, nextDate, wholeDay } from "./series-dates";
import { fifteenDigits } from "./series-numbers";
import { type TrendOptions, trendWorksheet } from "./trend-worksheet";

/**
 * Left out, these mean columns, linear, a step of 1, days, and the format copied.
 */
export type SeriesOptions = FillProgress & {
  orientation?: Orientation;
  type?: SeriesType;
  step?: number;
  stop?: number; // of a date series, the date's number
  unit?: DateUnit; // of a date series
  copyFormat?: boolean; // from the first cell of each row or column; else each keeps its own
  trend?: boolean; // fits a trend; step, stop and unit don't count then
};

type SeriesType = "linear" | "growth" | "date";
type Steps = { type: SeriesType; step: number; unit: DateUnit; date1904: boolean };

const largestDateStep = 1_000_000;

/**
 * The first cell of each lane is only read; the cells after it are written until the stop. A lane
 * that fails throws for the whole range, so no partly filled model is returned.
 */
export function seriesWorksheet(
  model: WorkbookModel,
  index: number,
  ref: string,
  options: SeriesOptions = {},
): WorkbookModel {
  const { orientation = "columns", copyFormat = true, trend = false, stop, onCell } = options;
  const { type = "linear", step = 1, unit = "day" } = options;
  if (typeof trend !== "boolean") throw new Error("Choose whether to fit a trend.");
  // Leaves before checkOptions runs, so a bad step or stop does not refuse a trend.
  if (trend)
    return trendWorksheet(model, index, ref, {
      orientation,
      type: type as TrendOptions["type"], // a date series is refused there
      copyFormat,
      onCell,
    });
  const { area, sheet } = worksheetFillArea(model, index, ref);
  checkOptions({ orientation, type, step, stop, unit, copyFormat });

  const steps: Steps = { type, step, unit, date1904: model.date1904 === true };
  // The engine and the seeds read the given model while new values go into cells, so a formula
  // that starts one lane does not see what was filled in another.
  const engine = createWorksheetEngine(model, sheet.name);
  const cells = copiedCells(sheet.cells);
  for (const lane of rangeLanes(area, orientation)) {
    // A lane of one cell has nothing to fill, but its seed must still be a valid start.
    const [first, ...others] = lane.map(({ row, col }) => cellName(row, col));
    const seed = sheet.cells[first];
    const start = startingNumber(seed, first, engine);
    const valueAfter = stepper(start, steps);
    const isBeyondStop = stopTest(start, stop, steps);
    let value = start;
    for (const [at, address] of others.entries()) {
      onCell?.();
      value = valueAfter(value, at + 1);
      // The rest of the lane keeps what it held; it is not blanked.
      if (isBeyondStop(value)) break;
      const { format } = (copyFormat ? seed : sheet.cells[address]) ?? {};
      cells[address] = formattedCell({ value }, format);
    }
  }
  return withFilledCells(model, index, cells, "Filled worksheet");
}

function checkOptions({
  orientation,
  type,
  step,
  stop,
  unit,
  copyFormat,
}: Required<Omit<SeriesOptions, "stop" | "trend" | "onCell">> & { stop?: number }) {
  if (
    !["rows", "columns"].includes(orientation) ||
    !["linear", "growth", "date"].includes(type) ||
    !Number.isFinite(step) ||
    typeof copyFormat !== "boolean" ||
    (stop !== undefined && !Number.isFinite(stop))
  )
    throw new Error("Choose a valid series direction, type, step and optional stop value.");
  // A negative factor would change the sign at every cell, while stopTest counts on a series that
  // runs in one direction.
  if (type === "growth" && step <= 0)
    throw new Error("Growth series requires a positive multiplication step.");
  // The unit is checked only here, as other types ignore it. Zero and negative steps are allowed.
  if (
    type === "date" &&
    (!["day", "weekday", "month", "year"].includes(unit) ||
      !Number.isInteger(step) ||
      Math.abs(step) > largestDateStep)
  )
    throw new Error("Date series requires a whole-number step and a supported date unit.");
}

/**
 * Formula results pass the same test as plain values, so a text or boolean result is refused too.
 */
function startingNumber(
  seed: WorksheetCell | undefined,
  address: string,
  engine: WorksheetEngine,
): number {
  const value = seed && startingValue(seed, address, engine);
  if (typeof value !== "number" || !Number.isFinite(value))
    throw new Error(
      "Each series must start with a number, numeric worksheet date or formula with a numeric result. Text and blank cells cannot start a series.",
    );
  return value;
}

/** Only here a number kept as text must be written as programs write numbers: "05" is none. */
function startingValue(
  { formula, type, value }: WorksheetCell,
  address: string,
  engine: WorksheetEngine,
): FormulaValue | undefined {
  if (formula) return engine.evaluate(formula, address);
  if (type === "text" || type === "boolean") return undefined;
  // Number("") is 0, so without this test an emptied cell would start a series at 0. A text that
  // fails it stays a string, which startingNumber refuses.
  const isNumber = type === "number" && typeof value === "string" && isNumberText(value);
  return isNumber ? Number(value) : value;
}

/** Gives the value after `previous`, at its place in the row or column. */
function stepper(start: number, { type, step, unit, date1904 }: Steps) {
  if (type !== "date")
    return (previous: number) => {
      // Each value builds on the rounded one before it: 0.1 + 0.2 becomes 0.3, not
      // 0.30000000000000004, and the next is 0.5.
      const value = fifteenDigits(type === "linear" ? previous + step : previous * step);
      if (!Number.isFinite(value))
        throw new Error("The series exceeds the supported numeric range.");
      return value;
    };
  const seed = dateParts2(start, date1904);
  // Days, months and years count from the seed, so 31 January gives 29 February and then 31 March
  // again, not the 29th. Weekdays go one step on from the previous date, hence the single step
  // there.
  return (previous: number, place: number) => {
    const value = nextDate(
      seed,
      unit === "weekday" ? step : step * place,
      unit,
      date1904,
      previous,
    );
    // nextDate checks months and years itself, but a sum of days comes back unchecked.
    wholeDay(value, date1904);
    return value;
  };
}

function stopTest(start: number, stop: number | undefined, { type, step, date1904 }: Steps) {
  if (stop === undefined) return () => false;
  if (type === "date") wholeDay(stop, date1904);
  // Growth moves away from zero when the step is above 1 and towards it when below: -2 times 3
  // runs downwards, and so does 8 times 0.5.
  const direction = type === "growth" ? Math.sign(start) * Math.sign(step - 1) : Math.sign(step);
  // Also met by growth from 0 or with a step of 1. If start equals stop, the test below is never
  // true and the whole lane is filled.
  if (direction === 0 && start !== stop)
    throw new Error("A constant series cannot reach a different stop value. Leave Stop empty.");
  // Strictly beyond, so the stop itself is written. From -2 by 3 with stop -20, -18 gives -2 and
  // stays, while -54 gives 34 and ends the lane.
  return (value: number) => (value - stop) * direction > 0;
}
