import { expect, test } from "vitest";
import { strictWorksheetDate } from "./strict-worksheet-date";

test.each([
  ["1900-01-01", false, 1],
  ["1900-02-28", false, 59],
  ["1900-03-01", false, 61], // serial 60 is a day that never was
  ["2024-01-01", false, 45292],
  ["2024-01-01T12:00", false, 45292.5],
  ["2024-01-01T06:00:00.0000000Z", false, 45292.25],
  ["1904-01-01", true, 0],
  ["2024-01-01", true, 43830],
])("%s with the 1904 system %s is %d", (text, date1904, serial) => {
  expect(strictWorksheetDate(text, date1904)).toEqual({ serial, hasTime: text.includes("T") });
});

test.each([
  ["1899-12-31", "precedes the workbook date epoch"],
  ["0999-01-01", "Invalid Strict workbook date/time."],
  ["1900-02-29", "Invalid Strict workbook date/time."],
  ["2024-01-01T24:00", "Invalid Strict workbook date/time."],
  ["2024-01-01T10:00+01:00", "is not supported"],
  ["2024-01-01T10", "is not supported"],
  ["2024-01-01T10:00:00.1234", "Sub-millisecond"],
  ["2".repeat(65), "Invalid Strict workbook date."],
])("%s is refused", (text, sentence) => {
  expect(() => strictWorksheetDate(text)).toThrow(sentence);
});
