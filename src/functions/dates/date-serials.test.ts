import { expect, test } from "vitest";
import { dateSerial, momentSerial, serialDateParts } from "./date-serials";

test.each([
  [1900, 1, 1, 1],
  [1900, 2, 28, 59],
  [1900, 2, 29, 60], // the day that never was
  [1900, 3, 0, 59], // rolling over passes it by
  [1900, 3, 1, 61],
  [2000, 1, 1, 36_526],
  [9999, 12, 31, 2_958_465],
  [0, 1, 1, 1],
  [1899, 12, 31, 693_962], // in the year 3799
  [2024, 13, 1, 45_658],
  [2023.9, 12.9, 1.9, 45_261],
])("%d-%d-%d is day %d", (year, month, day, serial) => {
  expect(dateSerial(year, month, day)).toBe(serial);
  expect(dateSerial(year, month, day, true)).toBe(serial - 1_462);
});

test.each([
  [10_000, 1, 1],
  [-1, 1, 1],
  [9999, 12, 32],
  [1900, 1, 0],
  [2000, NaN, 1],
  [2000, 1e300, 1],
])("%d-%d-%d has no number", (year, month, day) => {
  expect(() => dateSerial(year, month, day)).toThrow("#NUM!");
});

test.each<[number | string, string]>([
  [0, "1900-1-0"],
  [59, "1900-2-28"],
  [60, "1900-2-29"],
  [61, "1900-3-1"],
  [36_526.75, "2000-1-1"],
  [2_958_465.9, "9999-12-31"],
  ["2024-02-30", "2024-3-1"],
])("day %s is %s", (serial, expected) => {
  const { year, month, day } = serialDateParts(serial);
  expect(`${year}-${month}-${day}`).toBe(expected);
});

test("a day before the first or after the last has no date", () => {
  expect(() => serialDateParts(-1)).toThrow("#NUM!");
  expect(() => serialDateParts(2_958_466)).toThrow("#NUM!");
  expect(serialDateParts(-1_462, true)).toEqual({ year: 1900, month: 1, day: 0 });
  expect(() => serialDateParts(-1_463, true)).toThrow("#NUM!");
});

test("a moment has the local time of day as its fraction", () => {
  expect(momentSerial(new Date(2000, 0, 1, 18, 0, 0, 0))).toBe(36_526.75);
  expect(momentSerial(new Date(2000, 0, 1, 18, 0, 0, 0), true)).toBe(35_064.75);
});
