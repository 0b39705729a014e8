// WorksheetFunction.Weekday and its like, which only macros have: cells refuse them. A date
// is a day number of the workbook, or a text that the language reads as one.

import { dateAdd, datePart } from "../../runtime/library/date-arithmetic";
import { numericNumber } from "../../runtime/values/conversions";
import { dateAt, dateParts, daySerial, parseDateText } from "../../runtime/values/dates";
import { VbaError } from "../../runtime/values/failures";
import type { VbaFloat } from "../../runtime/values/numbers";
import { text } from "../../runtime/values/text";
import type { VbaValue } from "../../runtime/values/vba-value";
import { isExcelObject } from "./excel-object";
import { readValue } from "./read-cells";
import type { WorkbookRun } from "./workbook-run";
import { dateToWorksheet, worksheetToDate } from "./worksheet-value";

type Result = number | "#NUM!";

/** With the least and the largest number of their arguments. */
const functions = new Map([
  ["weekday", [1, 2]],
  ["hour", [1, 1]],
  ["minute", [1, 1]],
  ["second", [1, 1]],
  ["datedif", [3, 3]],
  ["edate", [2, 2]],
  ["eomonth", [2, 2]],
]);

/** The result, or nothing when the function isn't one of these. */
export function dateFunction(
  run: WorkbookRun,
  name: string,
  args: readonly VbaValue[],
): Result | undefined {
  const [least, most] = functions.get(name) ?? [];
  if (least === undefined) return undefined;
  if (args.length < least || args.length > most!) throw new VbaError(450);
  const date1904 = run.model.date1904 === true;
  const [first, second, unit] = args.map((value) =>
    isExcelObject(value, "range") ? readValue(run, value, true) : value,
  );
  const dateOf = (value: VbaValue) =>
    typeof value === "string"
      ? parseDateText(value)
      : worksheetToDate(numericNumber(value), date1904);
  const date = dateOf(first);
  switch (name) {
    case "weekday":
      return weekday(date, numericNumber(second ?? 1));
    case "datedif":
      return difference(date, dateOf(second), text(unit).toUpperCase());
    case "edate":
    case "eomonth": {
      const months = Math.trunc(numericNumber(second));
      const day = name === "edate" ? sameDay(date, months) : lastDay(date, months);
      return dateToWorksheet(dateAt(day, 0), date1904);
    }
    default:
      return dateParts(date)[name as "hour" | "minute" | "second"];
  }
}

/** The type tells on which day the week begins, with 1. */
function weekday(date: VbaFloat, type: number): Result {
  if (type === 3) return datePart("w", date, 2) - 1; // Monday is 0
  if (![1, 2, 11, 12, 13, 14, 15, 16, 17].includes(type)) return "#NUM!";
  return datePart("w", date, type < 3 ? type : ((type - 10) % 7) + 1);
}

/** Of another month, or the last one where that month is shorter. */
function sameDay(date: VbaFloat, months: number): number {
  return dateParts(dateAdd("m", months, date)).whole;
}

function lastDay(date: VbaFloat, months: number): number {
  const { year, month } = dateParts(date);
  return daySerial(year, month + months + 1, 0);
}

function difference(start: VbaFloat, end: VbaFloat, unit: string): Result {
  const [from, to] = [dateParts(start), dateParts(end)];
  if (from.whole > to.whole) return "#NUM!";
  const begun = (to.year - from.year) * 12 + to.month - from.month;
  const months = to.day < from.day ? begun - 1 : begun;
  const rest = months % 12;
  const units: Readonly<Record<string, number>> = {
    D: to.whole - from.whole,
    M: months,
    Y: (months - rest) / 12,
    YM: rest,
    MD: to.whole - sameDay(start, months),
    YD: to.whole - sameDay(start, months - rest),
  };
  return units[unit] ?? "#NUM!";
}
