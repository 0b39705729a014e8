// Dates as macros read, write and take them apart. A Date counts the days since
// 30 December 1899. Its fraction is the time of day, also before that day: -1.25 is
// 6 o'clock on 29 December. The calendar is Gregorian throughout and has no time zone.

import { shortYear } from "../../../functions/dates/short-year";
import { VbaError } from "../../../functions/vba-errors";
import { coerceNumeric, numericNumber } from "./conversions";
import { dateNumber, type VbaFloat } from "./numbers";
import { isVbaNumeric, type VbaValue } from "./vba-value";

export type DateParts = {
  year: number;
  month: number; // 1 to 12
  day: number;
  weekday: number; // 1 is Sunday
  hour: number;
  minute: number;
  second: number;
  whole: number; // the day
  fraction: number; // the time of day
};

export const monthNames =
  "January February March April May June July August September October November December".split(
    " ",
  );

const dayLength = 86_400_000; // milliseconds
const epoch = Date.UTC(1899, 11, 30);
const longestText = 2_000;

/** The day of a date. Months and days may run over into their neighbours. */
export function daySerial(year: number, month: number, day: number): number {
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day);
  return (date.getTime() - epoch) / dayLength;
}

/** The time of day stands behind the point, also before the first day. */
export function dateAt(day: number, time: number): VbaFloat {
  return dateNumber(day < 0 ? day - time : day + time);
}

/** As any date is read: a Date stays, a text is taken for one, the rest are serials. */
export function coerceDate(value: VbaValue): VbaFloat {
  return typeof value === "string" ? parseDateText(value) : coerceNumeric("date", value);
}

export function dateParts(value: VbaValue): DateParts {
  const serial = numericNumber(coerceDate(value));
  const whole = Math.trunc(serial) + 0;
  const fraction = Math.abs(serial - whole);
  // The allowance takes up the error of the float.
  const seconds = Math.min(Math.floor(fraction * 86_400 + 0.000_001), 86_399);
  const date = new Date(epoch + whole * dayLength);
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    weekday: date.getUTCDay() + 1,
    hour: Math.floor(seconds / 3_600),
    minute: Math.floor(seconds / 60) % 60,
    second: seconds % 60,
    whole,
    fraction,
  };
}

/** The date, the time, or both, as far as the Date has them. */
export function dateText(value: VbaValue): string {
  const { year, month, day, hour, minute, second, whole, fraction } = dateParts(value);
  const date = `${month}/${day}/${String(year).padStart(4, "0")}`;
  if (whole !== 0 && fraction === 0) return date;
  const two = (number: number) => String(number).padStart(2, "0");
  const time = `${hour % 12 || 12}:${two(minute)}:${two(second)} ${hour < 12 ? "AM" : "PM"}`;
  return whole === 0 ? time : `${date} ${time}`;
}

// --- Reading texts --------------------------------------------------------------

const timeForm = /(?:^|[ t])(\d{1,2}):(\d\d)(?::(\d\d))? *(am|pm)?$/i;

export function parseDateText(source: string): VbaFloat {
  const text = source.trim();
  if (text === "" || source.length > longestText) mismatch();
  const time = timeForm.exec(text);
  const date = (time ? text.slice(0, time.index) : text).trim();
  return dateAt(date === "" ? 0 : writtenDay(date), time ? timeOfDay(time) : 0);
}

function mismatch(): never {
  throw new VbaError(13);
}

function timeOfDay([, hours, minutes, seconds = "0", half]: RegExpExecArray): number {
  let hour = Number(hours);
  if (half) {
    if (hour < 1 || hour > 12) mismatch();
    hour = (hour % 12) + (half.toLowerCase() === "pm" ? 12 : 0);
  }
  const [minute, second] = [Number(minutes), Number(seconds)];
  if (hour > 23 || minute > 59 || second > 59) mismatch();
  return (hour * 3_600 + minute * 60 + second) / 86_400;
}

/** Each form with what its groups are. A year of four digits in front is taken as written. */
const dateForms: readonly (readonly [RegExp, readonly ("year" | "month" | "day")[]])[] = [
  [/^(\d{4})-(\d{1,2})-(\d{1,2})$/, ["year", "month", "day"]],
  [/^(\d{1,2})[/-](\d{1,2})[/-](\d\d|\d{4})$/, ["month", "day", "year"]],
  [/^([a-z]+) +(\d{1,2}),? +(\d\d|\d{4})$/i, ["month", "day", "year"]],
  [/^(\d{1,2}) +([a-z]+) +(\d\d|\d{4})$/i, ["day", "month", "year"]],
];

function writtenDay(text: string): number {
  for (const [form, order] of dateForms) {
    const found = form.exec(text)?.slice(1);
    if (!found) continue;
    const part = (name: "year" | "month" | "day") => found[order.indexOf(name)]!;
    const year = order[0] === "year" ? Number(part("year")) : shortYear(Number(part("year")));
    return existingDay(year, monthNumber(part("month")), Number(part("day")));
  }
  return mismatch();
}

/** A number, or a month's English name in full or as its first three letters. */
function monthNumber(text: string): number {
  if (/^\d/.test(text)) return Number(text);
  const name = text.toLowerCase();
  const same = (month: string) => [month, month.slice(0, 3)].includes(name);
  return monthNames.findIndex((month) => same(month.toLowerCase())) + 1;
}

function existingDay(year: number, month: number, day: number): number {
  if (year < 100 || year > 9_999 || month < 1 || month > 12) mismatch();
  if (day < 1 || day > daysInMonth(year, month)) mismatch();
  return daySerial(year, month, day);
}

export function daysInMonth(year: number, month: number): number {
  return daySerial(year, month + 1, 1) - daySerial(year, month, 1);
}

/** Whether the value is a number of kind Date. */
export function isDate(value: VbaValue): value is VbaFloat {
  return isVbaNumeric(value) && value.kind === "date";
}
