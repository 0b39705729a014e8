// Local times: as fields for date and time show them, to the minute and without a zone, and as
// people read them.

import { calendarTime } from "../../../core/model/calendar-time";

/** The moment at which clocks in UTC show what the local ones show now. */
function inUtc(time: Date | number): Date {
  const date = new Date(time);
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
}

/** Of a moment in milliseconds since 1970, such as "2026-05-01T09:30". */
export function localDateTimeValue(time: number): string {
  return inUtc(time).toISOString().slice(0, 16);
}

/**
 * Writes local dates and times as the user's language does. A format of the browser's own would
 * stay in the zone in which the window was opened, wherever the computer goes. The days are those
 * that forms and the calendar's grid count, also where another calendar is usual, as in Iran.
 */
export function localFormat(options: Intl.DateTimeFormatOptions): (time: Date | number) => string {
  const shared = { timeZone: "UTC", calendar: "gregory" };
  const { format } = new Intl.DateTimeFormat(undefined, { ...options, ...shared });
  return (time) => format(inUtc(time));
}

/** What a field shows of a stored time. `isDay` is true for those that stand for whole days. */
export function shownTime(stored: unknown, isDay = false): string {
  const time = calendarTime(stored, isDay);
  return Number.isNaN(time) ? "" : localDateTimeValue(time);
}

/** A day is stored as its midnight in UTC, which stands for the same day everywhere. */
export function storedTime(shown: string, isDay = false): string {
  if (!shown) return "";
  return isDay ? `${shown.slice(0, 10)}T00:00:00.000Z` : new Date(shown).toISOString();
}
