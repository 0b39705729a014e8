// WorksheetFunction.Weekday and its like, which only macros have: cells refuse them. A date
// is a day number of the workbook, or a text that the language reads as one.

import { coerceNumeric, numericNumber } from "../../runtime/values/conversions";
import { dateParts, daySerial, daysInMonth, parseDateText } from "../../runtime/values/dates";
import { VbaError } from "../../runtime/values/failures";
import type { VbaFloat } from "../../runtime/values/numbers";
import { text } from "../../runtime/values/text";
import type { VbaValue } from "../../runtime/values/vba-value";
import { isExcelObject } from "./excel-object";
import { readValue } from "./read-cells";
import type { WorkbookRun } from "./workbook-run";
import { dateToWorksheet, worksheetToDate } from "./worksheet-value";

type Result = number | "#NUM!";

type DateFunction = {
  takes: readonly [least: number, most: number];
  compute(values: readonly VbaValue[], date1904: boolean): Result;
};

const functions: ReadonlyMap<string, DateFunction> = new Map<string, DateFunction>([
  [
    "weekday",
    {
      takes: [1, 2],
      compute: ([date, type = 1], date1904) => {
        const { weekday } = dateParts(dateOf(date, date1904));
        return numberedWeekday(weekday, numericNumber(type));
      },
    },
  ],
  ["hour", partOfTime("hour")],
  ["minute", partOfTime("minute")],
  ["second", partOfTime("second")],
  [
    "datedif",
    {
      takes: [3, 3],
      compute: ([start, end, unit], date1904) =>
        difference(dateOf(start, date1904), dateOf(end, date1904), text(unit).toUpperCase()),
    },
  ],
  ["edate", monthsLater(movedByMonths)],
  [
    "eomonth",
    monthsLater((date, months) => {
      const { year, month } = dateParts(date);
      return daySerial(year, month + months + 1, 0);
    }),
  ],
]);

/** The result, or nothing when the function isn't one of these. */
export function dateFunction(
  run: WorkbookRun,
  name: string,
  args: readonly VbaValue[],
): Result | undefined {
  const found = functions.get(name);
  if (!found) return undefined;
  const [least, most] = found.takes;
  if (args.length < least || args.length > most) throw new VbaError(450);
  const values = args.map((value) =>
    isExcelObject(value, "range") ? readValue(run, value, true) : value,
  );
  return found.compute(values, run.model.date1904 === true);
}

function dateOf(value: VbaValue, date1904: boolean): VbaFloat {
  if (typeof value === "string") return parseDateText(value);
  return worksheetToDate(numericNumber(value), date1904);
}

function partOfTime(part: "hour" | "minute" | "second"): DateFunction {
  return {
    takes: [1, 1],
    compute: ([date], date1904) => dateParts(dateOf(date, date1904))[part],
  };
}

/** `weekday` counts from Sunday. The type tells on which day the week begins, with 1. */
function numberedWeekday(weekday: number, type: number): Result {
  if (type === 3) return (weekday + 5) % 7; // Monday is 0
  const first = type <= 2 ? type : type - 9;
  if (!Number.isInteger(type) || type < 1 || (type > 2 && type < 11) || type > 17) return "#NUM!";
  return ((weekday - first + 7) % 7) + 1;
}

// --- Months -----------------------------------------------------------------------

function monthsLater(day: (date: VbaFloat, months: number) => number): DateFunction {
  return {
    takes: [2, 2],
    compute([date, months], date1904) {
      const moved = day(dateOf(date, date1904), Math.trunc(numericNumber(months)));
      return dateToWorksheet(coerceNumeric("date", moved), date1904);
    },
  };
}

/** The same day of another month, or the last one where that month is shorter. */
function movedByMonths(date: VbaFloat, months: number): number {
  const { year, month, day } = dateParts(date);
  return daySerial(year, month + months, Math.min(day, daysInMonth(year, month + months)));
}

function difference(start: VbaFloat, end: VbaFloat, unit: string): Result {
  const [from, to] = [dateParts(start), dateParts(end)];
  if (from.whole > to.whole) return "#NUM!";
  const begun = (to.year - from.year) * 12 + to.month - from.month;
  const months = to.day < from.day ? begun - 1 : begun;
  const years = Math.trunc(months / 12);
  switch (unit) {
    case "D":
      return to.whole - from.whole;
    case "M":
      return months;
    case "Y":
      return years;
    case "YM":
      return months % 12;
    case "MD":
      return to.whole - movedByMonths(start, months);
    case "YD":
      return to.whole - movedByMonths(start, years * 12);
    default:
      return "#NUM!";
  }
}
