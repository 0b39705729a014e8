/*
 * Fills small typed workbooks through seriesWorksheet and compares the cells that come out. Tables
 * of starts and options cover number series, date series and refusals, and a further table covers
 * trends, which run through the same function. Dates are written as text and turned into serial
 * numbers before the comparison, because the cells hold numbers. Separate tests cover the two date
 * systems and the formats.
 */
import { expect, test } from "vitest";
import type { CellValue, WorksheetCell } from "../model/workbook-model";
import { type SeriesOptions, seriesWorksheet } from "./series-worksheet";
import { type Contents, contentsOf, dateNumber, typedWorkbook } from "./testing/filling";

/** The new cells below a first one in A1. */
function seriesFrom(start: CellValue | WorksheetCell, count: number, options: SeriesOptions) {
  // The range is one row longer than count, because A1 holds the start and is left out of the
  // result.
  const model = seriesWorksheet(typedWorkbook({ A1: start }), 0, `A1:A${count + 1}`, options);
  return contentsOf(model, `A2:A${count + 1}`);
}

// Four cells are asked for each time, and null stands for one the series did not reach. From 1 by
// 2 with stop 6 come 3 and 5; 7 would pass the stop.
test.each<[CellValue | WorksheetCell, SeriesOptions, unknown[]]>([
  [1, { step: 2, stop: 6 }, [3, 5, null, null]],
  [0.1, { step: 0.2 }, [0.3, 0.5, 0.7, 0.9]], // without the noise of binary fractions
  [8, { type: "growth", step: 0.5, stop: 1 }, [4, 2, 1, null]], // the stop itself counts
  [-2, { type: "growth", step: 3, stop: -20 }, [-6, -18, null, null]], // downwards
  [5, { step: 0 }, [5, 5, 5, 5]],
  ["=2*3", {}, [7, 8, 9, 10]],
  [{ value: "5", type: "number" }, {}, [6, 7, 8, 9]],
])("%j goes on by %j", (start, options, expected) => {
  expect(seriesFrom(start, 4, options)).toEqual(expected);
});

// The step of -11 weekdays from Friday 5 January goes two whole weeks back to 22 December, then
// one more weekday to the 21st. A step of 0 still moves Saturday the 6th on to Monday the 8th,
// where the series then stays.
test.each<[string, SeriesOptions, string[]]>([
  ["2024-01-31", { unit: "month" }, ["2024-02-29", "2024-03-31", "2024-04-30"]], // back to the 31st
  ["2024-02-29", { unit: "year", step: 2 }, ["2026-02-28", "2028-02-29", "2030-02-28"]],
  ["2024-03-31", { unit: "month", step: -1 }, ["2024-02-29", "2024-01-31", "2023-12-31"]],
  ["2024-01-05", { unit: "weekday" }, ["2024-01-08", "2024-01-09", "2024-01-10"]], // a Friday
  ["2024-01-05", { unit: "weekday", step: 2 }, ["2024-01-09", "2024-01-11", "2024-01-15"]],
  ["2024-01-05", { unit: "weekday", step: -11 }, ["2023-12-21", "2023-12-06", "2023-11-21"]],
  ["2024-01-06", { unit: "weekday", step: 0 }, ["2024-01-08", "2024-01-08", "2024-01-08"]],
  [
    "2024-01-01T12:00",
    { unit: "day" },
    ["2024-01-02T12:00", "2024-01-03T12:00", "2024-01-04T12:00"],
  ],
])("%s goes on by %j", (start, options, expected) => {
  const type = "date";
  // The type comes last, so every row runs as a date series without naming it.
  expect(seriesFrom(dateNumber(start), 3, { ...options, type })).toEqual(expected.map(dateNumber));
});

test("both date systems keep their calendars", () => {
  const date = (start: number, options: SeriesOptions, date1904: boolean) =>
    contentsOf(
      seriesWorksheet(typedWorkbook({ A1: start }, date1904), 0, "A1:A3", {
        ...options,
        type: "date",
      }),
      "A2:A3",
    );
  // Number 59 is 28 February 1900, 60 the 29th that only this system has, and 61 is 1 March.
  expect(date(59, {}, false)).toEqual([60, 61]); // over 29 February 1900
  // January has 31 days and this February 29, so the 29th falls on 29, 60 and 89.
  expect(date(29, { unit: "month" }, false)).toEqual([60, 89]); // on the 29th
  // This system counts from 0 for 1 January 1904, so 30 is the 31st. February ends at 59, and
  // March returns to its 31st at 90.
  expect(date(30, { unit: "month" }, true)).toEqual([59, 90]); // 31 January 1904 and on
  // Days 1 and 2 are the weekend, so the next weekday is Monday, day 3.
  expect(date(0, { unit: "weekday" }, true)).toEqual([3, 4]); // a Friday
});

/**
 * toThrow looks for a string anywhere in the message, so the beginning of a sentence is enough
 * here and in the table.
 */
const outside = "Date series must stay between the workbook epoch and December 31, 9999.";
const noStart =
  "Each series must start with a number, numeric worksheet date or formula with a numeric result.";

// The last day of the calendar is a valid start, so its rows fail only at the next cell: a day
// more breaks the range of numbers, a month more gives the year 10000 and another sentence. Day 0
// is refused already as a start.
test.each<[CellValue | WorksheetCell, SeriesOptions, string]>([
  ["x", {}, noStart],
  [{ value: "05", type: "number" }, {}, noStart],
  [{ value: "", type: "number" }, {}, noStart], // emptied with the Delete key
  ["=1/0", {}, noStart],
  [
    5,
    { step: 0, stop: 6 },
    "A constant series cannot reach a different stop value. Leave Stop empty.",
  ],
  [1, { step: NaN }, "Choose a valid series direction, type, step and optional stop value."],
  [1, { type: "growth", step: 0 }, "Growth series requires a positive multiplication step."],
  [
    1,
    { type: "date", step: 1.5 },
    "Date series requires a whole-number step and a supported date unit.",
  ],
  [1, { type: "date", step: 1_000_001 }, "Date series requires a whole-number step"],
  [1e308, { type: "growth", step: 2 }, "The series exceeds the supported numeric range."],
  [2_958_465, { type: "date" }, outside],
  [0, { type: "date" }, outside],
  [
    2_958_465,
    { type: "date", unit: "month" },
    "Date series must stay within the workbook date epoch.",
  ],
  [1, { type: "date", trend: true }, "Choose a row/column linear or growth trend."],
])("%j does not go on by %j", (start, options, message) => {
  expect(() => seriesFrom(start, 3, options)).toThrow(message);
});

// The expected values include the given cells. For growth through 1 and 4 two rows apart, the
// logarithms rise by ln 4 over two places, so each row doubles: 1, 2, 4, 8.
test.each<["linear" | "growth", Contents, unknown[]]>([
  ["linear", { A1: 1, A2: 2, A4: 4 }, [1, 2, 3, 4]],
  ["growth", { A1: 1, A3: 4 }, [1, 2, 4, 8]],
  ["linear", { A1: 5 }, [5, 6, 7, 8]],
  ["growth", { A1: 5 }, [5, 5, 5, 5]],
  ["growth", { A1: 2, A2: -1 }, [2, -1, null, null]], // there is no such curve
  ["linear", { A1: "x", A2: true }, ["x", true, null, null]],
  ["linear", { A1: "=1+1", A3: { value: "6", type: "number" } }, [2, 4, 6, 8]],
  ["linear", { A1: 1, A2: { value: "", type: "number" }, A3: 3 }, [1, 2, 3, 4]], // emptied
])("a %s trend of %j", (type, contents, expected) => {
  const model = seriesWorksheet(typedWorkbook(contents), 0, "A1:A4", { trend: true, type });
  expect(contentsOf(model, "A1:A4")).toEqual(expected);
});

test("trends refuse errors, and series and trends give formats as asked", () => {
  const [bold, italic] = [{ bold: true }, { italic: true }];
  // The error sits in A2, so it is met in A1:B2 but not in A1:B1, which the format checks use.
  const model = typedWorkbook({
    A1: { value: 1, format: bold },
    B1: { value: 2, format: italic },
    A2: "=1/0",
  });
  expect(() => seriesWorksheet(model, 0, "A1:B2", { trend: true })).toThrow(
    "Fitting a trend through worksheet error cells is not implemented yet.",
  );
  // Series and trends write cells in separate code, so both must follow copyFormat.
  for (const trend of [false, true]) {
    // By rows A1 is the first cell of the lane and B1 is filled from it: B1 turns bold when the
    // format is copied and stays italic when not.
    const formats = (copyFormat: boolean) =>
      seriesWorksheet(model, 0, "A1:B1", { orientation: "rows", trend, copyFormat }).sheets[0].cells
        .B1.format;
    expect(formats(true)).toEqual(bold);
    expect(formats(false)).toEqual(italic);
  }
});
