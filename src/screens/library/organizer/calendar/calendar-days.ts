// Which days a calendar shows, and which appointments fall on them. All of it is local time,
// and days are counted by the calendar: where the clocks change, they have 23 or 25 hours.

import { calendarTime } from "../../../../core/model/calendar-time";
import type { OrganizerItem } from "../../../../core/model/organizer";
import { localFormat } from "../../../date-and-time";

export const calendarViews = ["Day", "Week", "Month", "Agenda"] as const;
export type CalendarViewName = (typeof calendarViews)[number];

/** The days are those that forms and the grid count, also where another calendar is usual, as in Iran. */
export const titleFormat = (options: Intl.DateTimeFormatOptions) =>
  localFormat({ ...options, calendar: "gregory" }).format;

export const monthTitle = titleFormat({ month: "long", year: "numeric" });
export const dayTitle = titleFormat({ weekday: "long", month: "long", day: "numeric" });
export const shortDate = titleFormat({ month: "short", day: "numeric", year: "numeric" });
const timeOfDay = titleFormat({ hour: "numeric", minute: "2-digit" });
const dateAndTime = titleFormat({
  month: "short",
  day: "numeric",
  year: "numeric",
  hour: "numeric",
  minute: "2-digit",
});
export const shortWeekday = titleFormat({ weekday: "short" });

function startOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

export function addDays(date: Date, days: number): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
}

/** The first day of a month, counted from that of the date. */
export function firstOfMonth(date: Date, months = 0): Date {
  return new Date(date.getFullYear(), date.getMonth() + months, 1);
}

export function isSameDay(one: Date, other: Date): boolean {
  return startOfDay(one).getTime() === startOfDay(other).getTime();
}

/** Weeks and months are shown in whole weeks, which begin on Sunday. */
export function daysShown(view: CalendarViewName, selected: Date): Date[] {
  const first = view === "Month" ? firstOfMonth(selected) : startOfDay(selected);
  const isWhole = view === "Month" || view === "Week";
  const before = isWhole ? first.getDay() : 0;
  const start = addDays(first, -before);
  return Array.from({ length: dayCount(view, first, before) }, (_, day) => addDays(start, day));
}

function dayCount(view: CalendarViewName, first: Date, before: number): number {
  if (view === "Day") return 1;
  if (view === "Week") return 7;
  if (view === "Agenda") return 30;
  const length = addDays(firstOfMonth(first, 1), -1).getDate();
  return Math.ceil((before + length) / 7) * 7;
}

export type Appointment = { row: OrganizerItem; start: number; end: number };

/**
 * Reads the times of appointments, each only once. It holds for one time zone: after a journey,
 * a whole day begins at another moment.
 */
export function appointmentReader(): (row: OrganizerItem) => Appointment {
  const read = new WeakMap<OrganizerItem, Appointment>();
  return (row) => {
    let appointment = read.get(row);
    if (!appointment) {
      const start = calendarTime(row.start_time, row.all_day);
      appointment = { row, start, end: calendarTime(row.end_time, row.all_day) || start };
      read.set(row, appointment);
    }
    return appointment;
  };
}

/** For each of these days, which follow each other, what happens on it, the earliest first. */
export function appointmentsOn(
  days: readonly Date[],
  appointments: readonly Appointment[],
): Appointment[][] {
  const starts = [...days, addDays(days.at(-1)!, 1)].map(Number);
  const [first, last] = [starts[0]!, starts.at(-1)!];
  // One without duration still happens on its day.
  const endOf = ({ start, end }: Appointment) => Math.max(end, start + 1);
  const inRange = appointments
    .filter((appointment) => appointment.start < last && endOf(appointment) > first)
    .sort((one, other) => one.start - other.start);
  return days.map((_, day) =>
    inRange.filter(
      (appointment) => appointment.start < starts[day + 1]! && endOf(appointment) > starts[day]!,
    ),
  );
}

/** When it is, as a list tells it. Times of two days always have their dates. */
export function timesText({ row, start, end }: Appointment, withDate: boolean): string {
  const date = withDate && !Number.isNaN(start) ? `${shortDate(start)} · ` : "";
  if (row.all_day) return `${date}All day`;
  if (Number.isNaN(start)) return "";
  const isOneDay = isSameDay(new Date(start), new Date(Math.max(start, end - 1)));
  if (!isOneDay) return `${dateAndTime(start)} – ${dateAndTime(end)}`;
  return `${date}${timeOfDay(start)} – ${timeOfDay(end)}`;
}
