import { expect, test } from "vitest";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { outcome } from "../../testing/macro-outcome";

const cells = { A1: { value: 45_322.75 }, A2: { value: "2024-02-29", type: "text" as const } };
const model: WorkbookModel = { kind: "workbook", sheets: [{ name: "One", cells }] };

test.each([
  ["Weekday(45292)", "2"], // a Monday
  ['Weekday("2024-01-07", 2)', "7"],
  ["Weekday(45292, 3)", "0"],
  ["Weekday(45292, 12)", "7"],
  ["Weekday(45292, 4)", "1004: Worksheet function failed: #NUM!"],
  ['Weekday("soon")', "13: Type mismatch"],
  ['Hour(Range("A1"))', "18"],
  ['Minute("1/15/2024 10:30")', "30"],
  ['Second("2024-01-15T10:30:09")', "9"],
  ['EDate(Range("A1"), 1)', "45351"], // from 31 January to 29 February
  ['EDate(Range("A2"), -12)', "44985"],
  ["EoMonth(45292, 1.9)", "45351"],
  ['DatedIf(Range("A1"), Range("A2"), "d")', "29"],
  ['DatedIf(Range("A1"), Range("A2"), "m")', "0"],
  ['DatedIf("2022-03-31", "2024-03-30", "y")', "1"],
  ['DatedIf("2022-03-31", "2024-03-30", "YM")', "11"],
  ['DatedIf("2022-03-31", "2024-03-30", "MD")', "30"],
  ['DatedIf("2022-03-31", "2024-03-30", "YD")', "365"],
  ['DatedIf(2, 1, "d")', "1004: Worksheet function failed: #NUM!"],
  ["Hour(1, 2)", "450: Wrong number of arguments"],
])("WorksheetFunction.%s is %s", (call, expected) => {
  expect(outcome(`MsgBox WorksheetFunction.${call}`, { model })).toBe(expected);
});

test("day numbers follow the 1904 system of the workbook", () => {
  const call = 'MsgBox WorksheetFunction.EDate("2024-01-31", 1) & WorksheetFunction.Weekday(0)';
  const later: WorkbookModel = { ...model, date1904: true };
  expect(outcome(call, { model: later })).toBe("438896"); // a Friday
});
