import { afterEach, expect, test, vi } from "vitest";
import {
  appointmentReader,
  appointmentsOn,
  daysShown,
  timesText,
  titleFormat,
  type CalendarViewName,
} from "./calendar-days";

afterEach(() => vi.unstubAllEnvs());

test.each<[CalendarViewName, string, string, number]>([
  ["Month", "2015-02-20", "Sun Feb 01 2015", 28],
  ["Month", "2026-08-31", "Sun Jul 26 2026", 42],
  ["Month", "2026-11-15", "Sun Nov 01 2026", 35],
  ["Week", "2026-11-01", "Sun Nov 01 2026", 7],
  ["Week", "2026-10-31", "Sun Oct 25 2026", 7],
  ["Agenda", "2026-10-31", "Sat Oct 31 2026", 30],
  ["Day", "2026-10-31", "Sat Oct 31 2026", 1],
])("%s of %s begins on %s", (view, selected, first, count) => {
  const days = daysShown(view, new Date(`${selected}T12:00`));
  expect([days[0]!.toDateString(), days.length]).toEqual([first, count]);
  // Also where the clocks change, each begins at its midnight.
  expect(days.every((day) => day.getHours() === 0)).toBe(true);
});

test("titles name the days of the grid, also where another calendar is usual", () => {
  const { DateTimeFormat } = Intl;
  const inIran = vi.spyOn(Intl, "DateTimeFormat").mockImplementation(function (_, options) {
    return new DateTimeFormat("fa-IR-u-nu-latn", options);
  });
  const title = titleFormat({ day: "numeric" })(new Date(2026, 11, 30));
  inIran.mockRestore();
  expect(title).toBe("30");
});

/** In the weeks around, the clocks change in New York on the 1st, and in Berlin a week before. */
const cases: [string, string | undefined, boolean, number[]][] = [
  ["2026-11-01T00:30", "2026-11-01T23:30", false, [1]],
  ["2026-11-01T22:00", "2026-11-02T00:00", false, [1]], // over as the next day begins
  ["2026-11-01T22:00", "2026-11-03T00:01", false, [1, 2, 3]],
  ["2026-11-02T00:00", "2026-11-02T00:00", false, [2]],
  ["2026-11-02T10:00", undefined, false, [2]],
  ["2026-10-20T10:00", "2026-11-01T10:00", false, [1]], // began before the week
  ["2026-11-02", "2026-11-02", true, [2]],
  ["2026-11-02T00:00:00.000Z", "2026-11-04T00:00:00.000Z", true, [2, 3]],
  ["", "", false, []],
];

test.each(["America/New_York", "Europe/Berlin", "Pacific/Auckland"])(
  "appointments are on their days in %s",
  (zone) => {
    vi.stubEnv("TZ", zone);
    const days = daysShown("Week", new Date(2026, 10, 1));
    for (const [start_time, end_time, all_day, expected] of cases) {
      const read = appointmentReader();
      const appointment = read({ id: "a", start_time, end_time, all_day });
      const placed = appointmentsOn(days, [appointment]);
      const found = days.filter((_, day) => placed[day]!.length > 0).map((day) => day.getDate());
      expect([start_time, ...found]).toEqual([start_time, ...expected]);
    }
  },
);

test.each([
  ["2026-05-01T10:00", "2026-05-01T11:30", "10:00 AM – 11:30 AM"],
  ["2026-05-01T20:00", "2026-05-02T00:00", "8:00 PM – 12:00 AM"],
  ["2026-05-01T22:00", "2026-05-02T02:00", "May 1, 2026, 10:00 PM – May 2, 2026, 2:00 AM"],
])("what lasts from %s to %s reads “%s”", (start_time, end_time, text) => {
  const appointment = appointmentReader()({ id: "a", start_time, end_time });
  expect(timesText(appointment, false).replaceAll("\u202f", " ")).toBe(text);
});
