// Continues dates as AutoFill does: by days, weekdays, months or years, forwards and
// backwards. Several dates that lie evenly apart keep their distance; others repeat
// their pattern in the next unit. New dates have no time of day.

import type { WorksheetCell } from "../../model/workbook-model";
import { numberSeriesKind } from "./seed-class";
import { type LaneGenerator, type SeedCells, seedPlace } from "./seed-place";
import {
  dateParts2,
  type DateOptions,
  leavesCalendar,
  monthDays,
  nextDate,
  wholeDay,
  type WorksheetDateParts,
  worksheetWeekday,
} from "../series-dates";
import { seedNumber } from "../series-numbers";

export type DateFillType = "days" | "weekdays" | "months" | "years";

export const autoFillDateOptions: DateOptions = { allowZero: true };

export type CalendarPattern = {
  parts: WorksheetDateParts[];
  monthStep: number | null; // null for dates that are not whole months apart
  allEnd: boolean; // each is the last day of its month
};

/** Reads day 0 of the 1900 system, which times without a date have, as day 0 of January. */
function dateParts3(serial: number, date1904: boolean): WorksheetDateParts {
  return !date1904 && serial >= 0 && serial < 1
    ? { year: 1900, month: 1, day: 0, whole: 0, fraction: serial }
    : dateParts2(serial, date1904, autoFillDateOptions);
}

/** Nothing unless every cell holds a date. Fails for a date out of the calendar. */
export function calendarPattern(
  cells: SeedCells,
  date1904: boolean,
  { ignoreTime = false }: { ignoreTime?: boolean } = {},
): CalendarPattern | null {
  const serials = cells.map(dateInCell);
  if (serials.length === 0 || !serials.every((serial) => serial !== undefined)) return null;
  const parts = serials.map((serial) => dateParts3(serial, date1904));
  const allEnd = parts.every(({ year, month, day }) => day === monthDays(year, month));
  return { parts, monthStep: monthStep(parts, allEnd, ignoreTime), allEnd };
}

function dateInCell(cell: WorksheetCell | undefined): number | undefined {
  const number = seedNumber(cell);
  return number !== undefined && numberSeriesKind(cell?.format) === "date" ? number : undefined;
}

function monthStep(
  parts: readonly WorksheetDateParts[],
  allEnd: boolean,
  ignoreTime: boolean,
): number | null {
  if (parts.length === 1) return 1;
  const [first, second] = parts;
  const step = monthsBetween(first, second);
  const isEven = parts.every(
    (date, at) =>
      monthsBetween(first, date) === step * at &&
      (ignoreTime || date.fraction === first.fraction) &&
      (allEnd || date.day === first.day),
  );
  return step !== 0 && isEven ? step : null;
}

function monthsBetween(one: WorksheetDateParts, other: WorksheetDateParts): number {
  return (other.year - one.year) * 12 + other.month - one.month;
}

/** The date so many months after the first; the last of its month if all dates are. */
export function monthlyDate(
  { parts: [first], allEnd }: CalendarPattern,
  months: number,
  date1904: boolean,
): number {
  const seed = allEnd ? { ...first, day: 31 } : first;
  return nextDate(seed, months, "month", date1904, first.whole, autoFillDateOptions);
}

/** Where a date would leave the calendar, the cell copies its seed. */
export function withinCalendar(cells: SeedCells, generate: LaneGenerator): LaneGenerator {
  return (position) => {
    try {
      return generate(position);
    } catch (failure) {
      if (!leavesCalendar(failure)) throw failure;
      return { cell: cells[seedPlace(position, cells.length).phase] };
    }
  };
}

export function dateAutoFill(
  cells: SeedCells,
  type: DateFillType,
  date1904: boolean,
): LaneGenerator {
  const pattern = calendarPattern(cells, date1904, { ignoreTime: true });
  const dateAt = pattern && dateSeries(pattern, type, date1904);
  return withinCalendar(cells, (position) => {
    const cell = cells[seedPlace(position, cells.length).phase];
    if (!dateAt) return { cell };
    const value = dateAt(position);
    wholeDay(value, date1904, autoFillDateOptions);
    return { cell, value };
  });
}

type DateSeries = (position: number) => number;

/** Nothing for dates without a pattern, which are copied. */
function dateSeries(
  pattern: CalendarPattern,
  type: DateFillType,
  date1904: boolean,
): DateSeries | undefined {
  const dates = pattern.parts.map((date) => ({ ...date, fraction: 0 }));
  const [first] = dates;
  const count = dates.length;
  const { monthStep, allEnd } = pattern;
  const dayStep = count === 1 ? 1 : dates[1].whole - first.whole;
  const isEven = dates.every(({ whole }, at) => whole === first.whole + dayStep * at);
  if (!isEven && monthStep === null) return undefined;

  const moved = (date: WorksheetDateParts, step: number, unit: "weekday" | "month" | "year") =>
    nextDate(date, step, unit, date1904, date.whole, autoFillDateOptions);
  const movedMonths = (date: WorksheetDateParts, months: number) =>
    moved(isMonthEnd(date) ? { ...date, day: 31 } : date, months, "month");
  const monthly: DateSeries = (position) =>
    monthlyDate({ ...pattern, parts: dates }, monthStep! * position, date1904);
  const hasMonths = monthStep !== null && count > 1;
  const areInOneMonth = dates.every((date) => monthsBetween(first, date) === 0);

  /** Repeats the dates as a block in each following month or year. */
  function inBlock(position: number, unit: "month" | "year"): number {
    const { phase, cycle } = seedPlace(position, count);
    const move = (date: WorksheetDateParts) =>
      unit === "month" ? movedMonths(date, cycle) : moved(date, cycle, unit);
    if (areInOneMonth) return move(dates[phase]);
    const distance = dates[phase].whole - first.whole;
    const day = first.day + distance;
    if (unit === "year" && day >= 1 && day <= 30) return move({ ...first, day });
    if (phase === 0) return move(first);
    return moved({ ...first, day: 1 }, cycle, unit) + first.day - 1 + distance;
  }

  const lastWeekday = (day: number) => {
    const weekday = worksheetWeekday(day, date1904, autoFillDateOptions);
    return weekday === 0 ? day - 2 : weekday === 6 ? day - 1 : day;
  };

  switch (type) {
    case "days":
      return isEven ? (position) => first.whole + position * dayStep : monthly;
    case "months":
      if (hasMonths || (allEnd && monthStep !== null)) return monthly;
      return (position) => inBlock(position, "month");
    case "years":
      if (hasMonths && monthStep % 12 === 0) return monthly;
      if (monthStep === null) return (position) => inBlock(position, "year");
      return (position) => {
        const { phase, cycle } = seedPlace(position, count);
        return moved(dates[phase], cycle, "year");
      };
    case "weekdays":
      if (hasMonths) return (position) => lastWeekday(monthly(position));
      if (Math.abs(dayStep) === 1) return (position) => moved(first, position * dayStep, "weekday");
      if (dayStep === 0) return () => moved(first, 0, "weekday");
      if (Math.abs(dayStep) > 7) return (position) => lastWeekday(inBlock(position, "month"));
      return (position) => {
        const { phase, cycle } = seedPlace(position, count);
        return lastWeekday(dates[phase].whole + 7 * cycle);
      };
  }
}

function isMonthEnd({ year, month, day }: WorksheetDateParts): boolean {
  return day === monthDays(year, month);
}
