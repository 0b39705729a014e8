// Steps through the dates of a worksheet: by days, weekdays, months or years. Dates
// are numbers that count days, the time of day as the fraction, and February 1900 has
// the 29 days that the 1900 system counts.
//
// A date out of the calendar is refused with a sentence that `leavesCalendar` knows.

import { dateSerial, serialDateParts } from "../../functions/dates/date-serials";

export type WorksheetDateParts = {
  year: number;
  month: number; // from 1 to 12
  day: number;
  fraction: number; // the time of day
  whole: number; // the number without its time of day
};

/** With `allowZero` the 1900 system has a day 0 too, 31 December 1899. */
export type DateOptions = { allowZero?: boolean };

export type DateUnit = "day" | "weekday" | "month" | "year";

const refusal = "Date series must stay ";

export function leavesCalendar(failure: unknown): boolean {
  return failure instanceof Error && failure.message.startsWith(refusal);
}

/** The number without its time of day. Fails out of the calendar. */
export function wholeDay(
  serial: number,
  date1904: boolean,
  { allowZero = false }: DateOptions = {},
): number {
  const whole = Math.floor(serial);
  const first = date1904 || allowZero ? 0 : 1;
  const last = date1904 ? 2_957_003 : 2_958_465;
  if (!(whole >= first && whole <= last))
    throw new Error(`${refusal}between the workbook epoch and December 31, 9999.`);
  return whole;
}

export function dateParts2(
  serial: number,
  date1904: boolean,
  options?: DateOptions,
): WorksheetDateParts {
  const whole = wholeDay(serial, date1904, options);
  const isDayZero = whole === 0 && !date1904;
  const date = isDayZero ? { year: 1899, month: 12, day: 31 } : serialDateParts(whole, date1904);
  return { ...date, fraction: serial - whole, whole };
}

/** From 0 for Sunday to 6 for Saturday. */
export function worksheetWeekday(serial: number, date1904: boolean, options?: DateOptions): number {
  return (wholeDay(serial, date1904, options) + (date1904 ? 5 : 6)) % 7;
}

export function monthDays(year: number, month: number): number {
  return year === 1900 && month === 2 ? 29 : new Date(Date.UTC(year, month, 0)).getUTCDate();
}

/** Days count on from the first of the month, so day 0 is the last of the month before. */
function calendarSerial(
  year: number,
  month: number,
  day: number,
  fraction: number,
  date1904: boolean,
  options: DateOptions = {},
): number {
  if (options.allowZero && !date1904 && year === 1899 && month === 12 && day === 31)
    return fraction;
  if (!Number.isInteger(year) || year < (date1904 ? 1904 : 1900) || year > 9999)
    throw new Error(`${refusal}within the workbook date epoch.`);
  const serial = dateSerial(year, month, 1, date1904) + day - 1 + fraction;
  wholeDay(serial, date1904, options);
  return serial;
}

/**
 * The date that lies so many units after `seed`. Only weekdays count from `previous`,
 * the date before it in the series. Months that are too short take their last day.
 */
export function nextDate(
  seed: WorksheetDateParts,
  step: number,
  unit: DateUnit,
  date1904: boolean,
  previous: number,
  options?: DateOptions,
): number {
  if (unit === "day") return seed.whole + step + seed.fraction;
  if (unit === "weekday") {
    const isWeekend = (day: number) => worksheetWeekday(day, date1904, options) % 6 === 0;
    return weekdaysLater(Math.floor(previous), step, isWeekend) + seed.fraction;
  }
  const months = seed.year * 12 + seed.month - 1 + step * (unit === "year" ? 12 : 1);
  const year = Math.floor(months / 12);
  const month = months - year * 12 + 1;
  const day = Math.min(seed.day, monthDays(year, month));
  return calendarSerial(year, month, day, seed.fraction, date1904, options);
}

/** No step moves a weekend on to Monday. */
function weekdaysLater(from: number, step: number, isWeekend: (day: number) => boolean): number {
  const direction = step < 0 ? -1 : 1;
  let left = Math.abs(step);
  let day = from;
  while (isWeekend(day)) {
    day += direction;
    if (left > 0 && !isWeekend(day)) left -= 1;
  }
  day += direction * Math.floor(left / 5) * 7;
  for (left %= 5; left > 0;) {
    day += direction;
    if (!isWeekend(day)) left -= 1;
  }
  return day;
}
