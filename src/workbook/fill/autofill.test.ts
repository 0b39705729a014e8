import { expect, test } from "vitest";
import type { CellFormat, CellValue, WorksheetCell } from "../model/workbook-model";
import type { AutoFillType } from "./autofill-types";
import { autoFillWorksheet } from "./autofill-worksheet";
import { parseCellInput } from "../edits/cells/cell-input";
import { formatCellValue } from "../formats/format-cell-value";
import { type Contents, contentsOf, dateNumber, typedWorkbook } from "./testing/filling";

/** Seeds of one column, continued over as many cells below them, or above. */
function continued(
  seeds: (CellValue | WorksheetCell | null)[],
  type: AutoFillType,
  count: number,
  { up = false, date1904 = false } = {},
) {
  const before = up ? count : 0;
  const contents: Contents = {};
  seeds.forEach((seed, at) => {
    if (seed !== null) contents[`A${before + at + 1}`] = seed;
  });
  const [first, last] = [before + 1, before + seeds.length];
  const model = autoFillWorksheet(
    typedWorkbook(contents, date1904),
    0,
    `A${first}:A${last}`,
    `A1:A${seeds.length + count}`,
    { type },
  );
  const filled = up ? `A1:A${count}` : `A${last + 1}:A${last + count}`;
  return up ? contentsOf(model, filled).reverse() : contentsOf(model, filled);
}

test.each<[AutoFillType, (CellValue | WorksheetCell | null)[], unknown[]]>([
  ["default", [5], [5, 5, 5]],
  ["values", [5], [5, 5, 5]],
  ["growth", [5], [5, 5, 5]],
  ["series", [5], [6, 7, 8]],
  ["linear", [5], [6, 7, 8]],
  ["default", [1, 3], [5, 7, 9]],
  ["copy", [1, 3], [1, 3, 1]],
  ["default", [1, null, 3], [5, null, 7, 9, null]], // blank cells keep their places
  ["linear", [1, null, 3], [4, 5, 6]], // or count as places of the trend
  ["growth", [1, 2, 4], [8, 16, 32]],
  ["default", [1, 2, 4], [5.33333333333333, 6.83333333333333]], // no steady step: a trend
  ["default", [1, "x"], [2, "x", 3, "x"]],
  ["default", ["Item 1", 10, "Item 3"], ["Item 2", 11, "Item 4"]], // the number parts the labels
  ["default", ["Item 09"], ["Item 10", "Item 11"]],
  ["default", ["Item 099"], ["Item 100"]],
  ["default", ["1st"], ["2st"]],
  ["default", ["A1", "B5"], ["A2", "B6"]],
  ["default", ["N1234567890123456789012345"], ["N1234567890123460000000000"]], // 15 digits count
  ["default", ["42", { value: "42", type: "number" }], ["42", 43]], // a text is no number
  ["default", ["#1\n2"], ["#1\n3"]],
  ["default", ["a\nb1"], ["a\nb1"]],
  ["copy", ["1/31/2027"], ["1/31/2027"]],
  ["default", ["1/31/2027", "Item 1"], ["1/31/2028", "Item 2"]],
  ["default", [true, "=B1*2", "=$B$1"], [true, "=B4*2", "=$B$1"]],
  ["default", ["Nov", "Dec"], ["Jan", "Feb"]],
  ["default", ["MAY"], ["JUNE"]],
  ["default", ["mONDAY"], ["Tuesday"]],
  ["default", ["Jan", "February"], ["Feb", "March", "Mar"]], // two lists, two series
  ["weekdays", ["Friday"], ["Monday"]],
  ["weekdays", ["Wed"], ["Thu", "Fri", "Mon"]],
  ["weekdays", ["Mon", "Wed"], ["Fri", "Tue", "Thu"]],
  ["days", ["Saturday"], ["Sunday", "Monday"]],
  ["months", ["Dec", null, "Saturday"], ["Jan", null, "Saturday"]],
  ["years", ["Dec", 5], ["Dec", 5]],
  ["linear", ["x", 1], ["x", 2, "x", 3]],
])("%s continues %j with %j", (type, seeds, expected) => {
  expect(continued(seeds, type, expected.length)).toEqual(expected);
});

test.each<[AutoFillType, CellValue, unknown[]]>([
  ["series", 5, [4, 3, 2]],
  ["default", "A01", ["A00", "A-01"]],
  ["weekdays", "Monday", ["Friday", "Thursday"]],
  ["weekdays", "Sunday", ["Friday"]],
  ["copy", "=B4", ["=B3", "=B2", "=B1"]],
])("%s continues %j upwards with %j", (type, seed, expected) => {
  expect(continued([seed], type, expected.length, { up: true })).toEqual(expected);
});

// --- Dates --------------------------------------------------------------------------

test.each<[AutoFillType, string[], string[]]>([
  ["default", ["12/31/2026"], ["1/1/2027", "1/2/2027"]],
  ["default", ["12/1/2026", "12/8/2026", "12/15/2026"], ["12/22/2026"]],
  ["default", ["2/28/2027"], ["3/1/2027"]],
  ["months", ["2026-12-31"], ["2027-01-31", "2027-02-28"]],
  ["weekdays", ["12/18/26"], ["12/21/2026"]],
  ["default", ["8:00", "9:30"], ["11:00"]],
  ["default", ["8:15"], ["8:15", "8:15"]],
  ["default", ["5%", "10%"], ["15%"]],
])("%s continues the typed %j with %j", (type, seeds, expected) => {
  const cells = seeds.map((text) => parseCellInput(text));
  const values = continued(cells, type, expected.length) as number[];
  expect(values.map((value) => formatCellValue(value, cells[0]!.format))).toEqual(expected);
});

const day = { numberFormat: "date" } as const;
const dated = (date: string): WorksheetCell => ({ value: dateNumber(date), format: day });

test.each<[AutoFillType, string, string]>([
  ["default", "2024-01-15", "2024-01-16 2024-01-17"],
  ["default", "2024-01-31T12:00 2024-02-29T12:00", "2024-03-31T12:00 2024-04-30T12:00"],
  ["copy", "2024-01-15", "2024-01-15"],
  ["linear", "2024-01-15 2024-01-17", "2024-01-15 2024-01-17"], // dates are copied
  ["days", "2024-01-15T12:00", "2024-01-16 2024-01-17"],
  ["days", "2024-01-31 2024-02-29", "2024-03-29 2024-04-27"],
  ["days", "2024-01-15 2024-03-15", "2024-05-14"],
  ["days", "2024-01-01 2024-01-03 2024-01-10", "2024-01-01 2024-01-03 2024-01-10"],
  ["weekdays", "2024-01-18", "2024-01-19 2024-01-22"],
  ["weekdays", "2024-01-06", "2024-01-08"],
  ["weekdays", "2024-01-06 2024-01-06", "2024-01-08 2024-01-08"],
  ["weekdays", "2024-01-01 2024-01-03", "2024-01-08 2024-01-10 2024-01-15 2024-01-17"],
  ["weekdays", "2024-01-31 2024-02-29", "2024-03-29 2024-04-30"],
  ["months", "2024-01-15", "2024-02-15 2024-03-15"],
  ["months", "2024-01-31", "2024-02-29 2024-03-31 2024-04-30"],
  ["months", "2024-01-15 2024-03-15", "2024-05-15 2024-07-15"],
  ["months", "2024-01-01 2024-01-08", "2024-02-01 2024-02-08 2024-03-01 2024-03-08"],
  ["months", "2024-01-25 2024-02-04", "2024-02-25 2024-03-06"], // ten days after the 25th
  ["months", "2024-01-31 2024-01-31", "2024-02-29 2024-02-29 2024-03-31"],
  ["years", "2024-02-29", "2025-02-28 2026-02-28 2027-02-28 2028-02-29"],
  ["years", "2024-01-31 2024-02-29", "2025-01-31 2025-02-28"],
  ["years", "2024-01-15 2024-03-15", "2025-01-15 2025-03-15"],
  ["years", "2022-05-01 2024-05-01", "2026-05-01 2028-05-01"],
  ["years", "2024-01-01 2024-01-08", "2025-01-01 2025-01-08"],
])("%s continue %s with %s", (type, seeds, expected) => {
  const dates = expected.split(" ").map(dateNumber);
  expect(continued(seeds.split(" ").map(dated), type, dates.length)).toEqual(dates);
});

test("dates stay in the calendar of their workbook", () => {
  const time = { value: 0.25, format: { numberFormat: "time" } } as const;
  const date = (value: number) => ({ value, format: day });
  expect(continued([time], "months", 2)).toEqual([31, 60]); // to 29 February 1900
  expect(continued([date(2_958_465)], "months", 1)).toEqual([2_958_465]);
  expect(continued([date(1)], "default", 3, { up: true })).toEqual([0, 1, 1]);
  expect(continued([date(30)], "months", 2, { date1904: true })).toEqual([59, 90]);
  expect(continued([date(0)], "weekdays", 2, { date1904: true })).toEqual([3, 4]); // a Friday
  expect(continued([date(2_958_466), "x"], "default", 2)).toEqual([2_958_466, "x"]);
  expect(() => continued([date(2_958_466)], "default", 1)).toThrow("Date series must stay");
  expect(() => continued([date(2_958_466), "x"], "days", 1)).toThrow("Date series must stay");
});

// --- Lanes and formats -----------------------------------------------------------------

test.each<[string, Contents, string, unknown[]]>([
  ["numbers side by side repeat", { A1: 1, B1: 2 }, "A1:B1", [1, 2]],
  ["beside a text they count on", { A1: 1, B1: "x" }, "A1:B1", [2, "x"]],
  [
    "so do different kinds",
    { A1: 1, B1: { value: 0.5, format: { numberFormat: "percent" } } },
    "A1:B1",
    [2, 1.5],
  ],
  ["blank cells part nothing", { A1: 1, C1: 2, D1: "x", E1: 3 }, "A1:E1", [1, null, 2, "x", 4]],
])("%s", (_, contents, source, expected) => {
  const below = source.replaceAll("1", "2");
  const destination = source.replace(/1$/, "2");
  const model = autoFillWorksheet(typedWorkbook(contents), 0, source, destination);
  expect(contentsOf(model, below)).toEqual(expected);
});

test("formats come with their cells, alone or not at all", () => {
  const [bold, italic]: CellFormat[] = [{ bold: true }, { italic: true }];
  const model = typedWorkbook({
    A1: { value: 1, format: bold },
    C1: { value: 7, format: italic },
    D1: { format: italic },
  });
  const filled = (type: AutoFillType) => {
    const { cells } = autoFillWorksheet(model, 0, "A1:B1", "A1:D1", { type }).sheets[0];
    return [cells.C1, cells.D1];
  };
  expect(filled("default")).toEqual([{ value: 2, format: bold }, undefined]);
  expect(filled("formats")).toEqual([{ value: 7, format: bold }, undefined]);
  expect(filled("values")).toEqual([{ value: 2, format: italic }, { format: italic }]);
});

test.each([
  ["A1", "A1:B2", "default", "Extend the starting cells from one edge in a single direction."],
  ["A2", "A1:A3", "default", "Extend the starting cells from one edge in a single direction."],
  ["A3", "A1:A2", "default", "The AutoFill destination must include all starting cells."],
  ["A1", "A1:A2", "toString", "Choose a supported AutoFill type."],
  [
    "B1",
    "B1:B2",
    "copy",
    "AutoFill of structured or external workbook formulas is not implemented yet.",
  ],
  ["C1", "C1:C2", "series", "AutoFill exceeds the supported numeric range."],
])("%s over %s as %s is refused", (source, destination, type, message) => {
  const model = typedWorkbook({ B1: "=[Book.xlsx]Sheet1!A1", C1: 1.1e308 });
  expect(() =>
    autoFillWorksheet(model, 0, source, destination, { type: type as AutoFillType }),
  ).toThrow(message);
});
