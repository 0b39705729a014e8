// Dates built from their parts, the distance between two of them, and their weeks.

import { shortYear } from "../../../functions/dates/short-year";
import {
  dateAt,
  dateParts,
  type DateParts,
  daysInMonth,
  daySerial,
  monthNames,
} from "../values/dates";
import { VbaError, vbaFailure } from "../values/failures";
import { firstDay as earliestDay, lastDay, overflow, type VbaFloat } from "../values/numbers";
import type { VbaValue } from "../values/vba-value";

/**
 * Does the date arithmetic behind the intrinsic functions on serial days, where day 0 is 30
 * December 1899. Dates are taken apart by dateParts, worked on as whole days and a fraction, and
 * put together again by dateAt. The table of intervals gives datePart, dateDiff and dateAdd their
 * rules, so a new interval needs only a row there. Parts and results out of range end in an
 * overflow or in error 5.
 */
const dayNames = "Sunday Monday Tuesday Wednesday Thursday Friday Saturday".split(" ");

function checkParts(...parts: number[]): void {
  // Each part must fit a VBA Integer, even where the finished date would be valid.
  if (!parts.every((part) => Number.isInteger(part) && part >= -32_768 && part <= 32_767))
    overflow();
}

function checkYear(year: number): void {
  if (year < 100 || year > 9_999) throw new VbaError(5);
}

/** Months and days may run over: month 13 is next January, day 0 the day before the first. */
export function dateSerial(year: number, month: number, day: number): VbaFloat {
  checkParts(year, month, day);
  const serial = daySerial(shortYear(year), month, day);
  // The year is checked on the finished date, since months and days can move it: month 13 of 9999
  // falls in the year 10000 and fails.
  checkYear(yearOf(serial));
  return dateAt(serial, 0);
}

function yearOf(serial: number): number {
  // Date.UTC carries surplus days over: serial 2 is 32 December 1899, so 1 January 1900.
  return new Date(Date.UTC(1899, 11, 30 + serial)).getUTCFullYear();
}

export function timeSerial(hour: number, minute: number, second: number): VbaFloat {
  checkParts(hour, minute, second);
  // Parts may run over or be negative: 25 hours give day 1 and one hour.
  return linearDate((hour * 3_600 + minute * 60 + second) / 86_400);
}

/** From days since the epoch, which simply go on below zero. */
function linearDate(days: number): VbaFloat {
  // Rounding down keeps the fraction from 0 up to 1. For -0.25 that is day -1 and 0.75, so 18:00
  // on 29 December 1899.
  const day = Math.floor(days);
  return dateAt(day, days - day);
}

/** The local date and time. */
export function clockDate(): VbaFloat {
  // The clock is read once, so that day and time belong to the same moment even around midnight.
  const clock = new Date();
  const day = daySerial(clock.getFullYear(), clock.getMonth() + 1, clock.getDate());
  const seconds = clock.getHours() * 3_600 + clock.getMinutes() * 60 + clock.getSeconds();
  return dateAt(day, (seconds + clock.getMilliseconds() / 1_000) / 86_400);
}

// --- Weeks ----------------------------------------------------------------------

function checkWeekOptions(firstDay: number, firstWeek: number): void {
  // Zero stands for the system's setting and must be caught before the range check, which would
  // report it as error 5.
  if (firstDay === 0 || firstWeek === 0)
    throw vbaFailure(
      "System-locale VBA week defaults are not implemented yet. Use an explicit first day and first week.",
    );
  const isWithin = (option: number, most: number) =>
    Number.isInteger(option) && option >= 1 && option <= most;
  if (!isWithin(firstDay, 7) || !isWithin(firstWeek, 3)) throw new VbaError(5);
}

/** Days since the week began. */
function intoWeek(weekday: number, firstDay: number): number {
  // Adding 7 avoids a negative remainder: a Sunday (1) in weeks from Monday (2) gives 6.
  return (weekday - firstDay + 7) % 7;
}

/** The day on which week 1 begins. */
function firstWeekStart(year: number, firstDay: number, firstWeek: number): number {
  const newYear = daySerial(year, 1, 1);
  const offset = intoWeek(dateParts(newYear).weekday, firstDay);
  // Rule 2 wants at least four days of the week in the new year, rule 3 a full week. If 1 January
  // is a Friday and weeks begin on Monday, the offset is 4 and only three days remain, so under
  // rule 2 week 1 begins on 4 January.
  const beginsLater = (firstWeek === 2 && offset > 3) || (firstWeek === 3 && offset !== 0);
  return newYear - offset + (beginsLater ? 7 : 0);
}

function weekOfYear({ year, whole }: DateParts, firstDay: number, firstWeek: number): number {
  const start = firstWeekStart(year, firstDay, firstWeek);
  // Days before week 1 belong to the last week of the year before. With Monday and rule 2, 1
  // January 2021 is counted from 30 December 2019: 368 days, so week 53.
  const since = whole < start ? firstWeekStart(year - 1, firstDay, firstWeek) : start;
  return Math.floor((whole - since) / 7) + 1;
}

// --- Intervals ------------------------------------------------------------------

type Interval = {
  part(date: DateParts, firstDay: number, firstWeek: number): number;
  /** How many of them have passed, counted from some moment. */
  count(date: DateParts, firstDay: number): number;
  /** How many months, days or seconds one of them is. */
  readonly months?: number;
  readonly days?: number;
  /**
   * For units shorter than a day, how many make up a day. Every row sets exactly one of months,
   * days and perDay, and dateAdd chooses its way by that.
   */
  readonly perDay?: number;
};

/**
 * Counts January as 0, so that the year and the month can be got back by dividing: March 2024 is
 * 24290. addMonths relies on this.
 */
const months = ({ year, month }: DateParts) => year * 12 + month - 1;
const seconds = ({ whole, hour, minute, second }: DateParts) =>
  whole * 86_400 + hour * 3_600 + minute * 60 + second;

const intervals = new Map<string, Interval>([
  ["yyyy", { part: ({ year }) => year, count: ({ year }) => year, months: 12 }],
  [
    "q",
    {
      part: ({ month }) => Math.ceil(month / 3),
      // Counts calendar quarters, not spans of time, so 31 March to 1 April is already one
      // quarter.
      count: (date) => Math.floor(months(date) / 3),
      months: 3,
    },
  ],
  ["m", { part: ({ month }) => month, count: months, months: 1 }],
  [
    "y",
    {
      // The 1 makes 1 January day 1 of the year.
      part: ({ year, whole }) => whole - daySerial(year, 1, 1) + 1,
      count: ({ whole }) => whole,
      days: 1,
    },
  ],
  ["d", { part: ({ day }) => day, count: ({ whole }) => whole, days: 1 }],
  [
    "w",
    {
      part: ({ weekday }, firstDay) => intoWeek(weekday, firstDay) + 1,
      count: ({ whole }) => whole, // whole weeks of the difference count
      days: 1,
    },
  ],
  [
    "ww",
    {
      part: weekOfYear,
      // The date is first set back to the start of its week, so two dates in the same week have
      // the same count.
      count: ({ whole, weekday }, firstDay) => (whole - intoWeek(weekday, firstDay)) / 7,
      days: 7,
    },
  ],
  ["h", timeInterval(({ hour }) => hour, 3_600)],
  ["n", timeInterval(({ minute }) => minute, 60)],
  ["s", timeInterval(({ second }) => second, 1)],
]);

function timeInterval(part: (date: DateParts) => number, length: number): Interval {
  return {
    part,
    // Works on whole seconds and drops the rest of the unit, so from 10:00:59 to 10:01:00 one
    // minute is counted.
    count: (date) => Math.trunc(seconds(date) / length),
    perDay: 86_400 / length,
  };
}

function intervalNamed(name: string): Interval {
  const interval = intervals.get(name);
  if (!interval) throw new VbaError(5);
  return interval;
}

export function datePart(interval: string, date: VbaValue, firstDay = 1, firstWeek = 1): number {
  // The week options are checked for every interval, also for those that don't use them.
  checkWeekOptions(firstDay, firstWeek);
  return intervalNamed(interval).part(dateParts(date), firstDay, firstWeek);
}

export function dateDiff(
  interval: string,
  from: VbaValue,
  to: VbaValue,
  firstDay = 1,
  firstWeek = 1,
): number {
  checkWeekOptions(firstDay, firstWeek);
  const { count } = intervalNamed(interval);
  const difference = count(dateParts(to), firstDay) - count(dateParts(from), firstDay);
  // For w the count is in days, so 13 days make 1 week and -13 make -1. For ww the count is in
  // weeks already.
  return interval === "w" ? Math.trunc(difference / 7) : difference;
}

export function dateAdd(interval: string, amount: number, date: VbaValue): VbaFloat {
  const parts = dateParts(date);
  // The half shifts the limits to fit a Long, which reaches one further below zero: -2147483648
  // passes, 2147483648 doesn't.
  if (!Number.isInteger(amount) || Math.abs(amount + 0.5) > 2 ** 31) overflow();
  const { months: monthLength, days: dayLength, perDay } = intervalNamed(interval);
  if (perDay) return addTime(parts, amount / perDay);
  const day = monthLength
    ? addMonths(parts, amount * monthLength)
    : parts.whole + amount * dayLength!;
  if (day < earliestDay || day > lastDay) throw new VbaError(5);
  // Steps of days or months leave the time of day as it was.
  return dateAt(day, parts.fraction);
}

/** The day stays, unless the month is too short for it. */
function addMonths(date: DateParts, amount: number): number {
  const count = months(date) + amount;
  // The second remainder keeps the month from 1 to 12 for a negative count too.
  const [year, month] = [Math.floor(count / 12), (((count % 12) + 12) % 12) + 1];
  checkYear(year);
  // 31 January 2023 plus one month gives 28 February.
  return daySerial(year, month, Math.min(date.day, daysInMonth(year, month)));
}

function addTime({ whole, fraction }: DateParts, days: number): VbaFloat {
  const moment = whole + fraction + days;
  // Compares whole days, so that any time on the last day is still allowed.
  if (Math.floor(moment) < earliestDay || Math.floor(moment) > lastDay) throw new VbaError(5);
  return linearDate(moment);
}

// --- Names ----------------------------------------------------------------------

function shortened(name: string, abbreviated: boolean): string {
  return abbreviated ? name.slice(0, 3) : name;
}

export function monthName(month: number, abbreviated = false): string {
  const name = monthNames[month - 1];
  // Catches 0, 13 and fractions alike, since none of them finds a name.
  if (!name) throw new VbaError(5);
  return shortened(name, abbreviated);
}

/** Day 1 is the first day of the week. */
export function weekdayName(day: number, abbreviated = false, firstDay = 1): string {
  checkWeekOptions(firstDay, 1);
  if (!Number.isInteger(day) || day < 1 || day > 7) throw new VbaError(5);
  // Both numbers count from 1, hence the 2: day 7 of a week from Monday (2) gives 7 % 7 = 0,
  // Sunday.
  return shortened(dayNames[(day + firstDay - 2) % 7]!, abbreviated);
}
