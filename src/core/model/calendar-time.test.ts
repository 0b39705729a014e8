/*
 * Pins down which values `calendarTime` turns into a time and which into NaN, with and without the
 * flag for dates only.
 */
import { expect, test } from "vitest";
import { calendarTime } from "./calendar-time";

/**
 * Midnight where the test runs, the next one midnight in UTC. Months count from 0, so 4 is May.
 */
const firstOfMay = new Date(2024, 4, 1).getTime();
const firstOfMayInUtc = Date.UTC(2024, 4, 1);

// The year 50 is set afterwards because the Date constructor would take it for 1950.
test.each([
  ["2024-05-01", false, firstOfMay],
  ["2024-05-01T00:00:00Z", true, firstOfMay], // a day is the same one everywhere
  ["2024-05-01T00:00:00.000Z", true, firstOfMay],
  ["2024-05-01T00:00:00+00:00", true, firstOfMay],
  ["2024-05-01T00:00:00Z", false, firstOfMayInUtc],
  ["2024-05-01T02:00:00+02:00", true, firstOfMayInUtc],
  ["0050-05-01", false, new Date(2024, 4, 1).setFullYear(50)],
  ["2024-02-31", false, NaN],
  ["May 1", false, NaN], // what some engines read as 2001
  ["", true, NaN],
  [null, true, NaN],
])("%s with date only %s is %d", (value, dateOnly, time) => {
  expect(calendarTime(value, dateOnly)).toBe(time);
});
