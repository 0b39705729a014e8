// Local times as fields for date and time show them: to the minute and without a zone.

import { calendarTime } from "../../../core/model/calendar-time";
import { inUtc } from "../../date-and-time";

/** Of a moment in milliseconds since 1970, such as "2026-05-01T09:30". */
export function localDateTimeValue(time: number): string {
  return inUtc(time).toISOString().slice(0, 16);
}

/** What a field shows of a stored time. `isDay` is true for those that stand for whole days. */
export function shownTime(stored: unknown, isDay = false): string {
  const time = calendarTime(stored, isDay);
  return Number.isNaN(time) ? "" : localDateTimeValue(time);
}

/** Of a year, people often type two digits. Fields take these for one of the first century. */
export function inThisCentury(shown: string): string {
  return shown.replace(/^00(?=\d\d-)/, String(new Date().getFullYear()).slice(0, 2));
}

/** A day is stored as its midnight in UTC, which stands for the same day everywhere. */
export function storedTime(shown: string, isDay = false): string {
  if (!shown) return "";
  const time = inThisCentury(shown);
  return isDay ? `${time.slice(0, 10)}T00:00:00.000Z` : new Date(time).toISOString();
}
