// Days and times as conditions name them, alike in every country: 5/6/2026 is the sixth of May.

import { dateSerial } from "./date-serials";
import { shortYear } from "./short-year";

const monthFirst = /^(\d\d?)\/(\d\d?)\/(\d\d|\d{4})$/;
const yearFirst = /^(\d{4})-(\d\d)-(\d\d)$/;
const time = /^(\d\d?):([0-5]\d)(?::([0-5]\d))?(?: ?([AP])M)?$/i;

/** The number of 5/6/2026, 2026-05-06, 17:30 or 5/6/2026 5:30 PM. */
export function americanMoment(text: string, date1904: boolean): number | undefined {
  const [first, time] = text.split(/ (?=\d)/) as [string, string?];
  const date = dayIn(first, date1904);
  if (time === undefined) return date ?? timeIn(first);
  const hours = timeIn(time);
  return date === undefined || hours === undefined ? undefined : date + hours;
}

function dayIn(text: string, date1904: boolean): number | undefined {
  const [, month, day, year] = monthFirst.exec(text) ?? [];
  if (month) return dayNumber(shortYear(Number(year)), Number(month), Number(day), date1904);
  const date = yearFirst.exec(text);
  return date ? dayNumber(Number(date[1]), Number(date[2]), Number(date[3]), date1904) : undefined;
}

function dayNumber(year: number, month: number, day: number, date1904: boolean) {
  const date = new Date(Date.UTC(year, month - 1, day));
  const isThere = date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
  return isThere && year >= 1900 ? dateSerial(year, month, day, date1904) : undefined;
}

function timeIn(text: string): number | undefined {
  const [, hours, minutes, seconds = 0, half] = time.exec(text) ?? [];
  if (!hours) return undefined;
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours);
  return (hour * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400;
}
