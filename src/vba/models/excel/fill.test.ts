import { expect, test } from "vitest";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { frozen } from "../../../workbook/testing/frozen";
import { outcome } from "../../testing/macro-outcome";

const cells = {
  A1: { value: 1 },
  A2: { value: 3 },
  B1: { value: "text", type: "text" },
  C1: { value: 45_322, format: { numberFormat: "date" } }, // 31 January 2024
  D1: { formula: "=1/0" },
} satisfies Record<string, WorksheetCell>;
const model = frozen<WorkbookModel>({
  kind: "workbook",
  sheets: [
    { name: "One", cells },
    { name: "Two", cells: {} },
  ],
});

test.each([
  ['Range("A1:A6").DataSeries', "A1:A6", "1 2 3 4 5 6"], // down, as there are more rows
  ['Range("A1:F1").DataSeries Step:=2, Stop:=8', "A1:F1", "1 3 5 7  "],
  ['Range("A1:A4").DataSeries Type:=xlGrowth, Step:=-2', "A1:A4", "1 -2 4 -8"],
  ['Range("A1:A6").DataSeries Type:=xlAutoFill', "A1:A6", "1 3 5 7 9 11"],
  ['Range("A1:A6").DataSeries Trend:=True', "A1:A6", "1 3 5 7 9 11"],
  ['Range("A1:C3").DataSeries xlColumns', "A2:C2", "2  45323"], // the text starts none
  ['Range("C1:C4").DataSeries Type:=xlChronological, Date:=xlMonth', "C2:C4", "45351 45382 45412"],
  ['Range("A2:A6").FillDown', "A1:A6", "1 3 3 3 3 3"],
  ['Range("A1:A2").AutoFill Range("A1:A6"), xlFillCopy', "A1:A6", "1 3 1 3 1 3"],
])("%s: %s is %s", (fill, range, expected) => {
  const show = `For Each c In Range("${range}")\ns = s & " " & c.Value2\nNext\nMsgBox Mid(s, 2)`;
  expect(outcome(`${fill}\n${show}`, { model })).toBe(expected);
});

test.each([
  ['Range("A1:A6").DataSeries Step:=0', "1004: DataSeries requires a nonzero step."],
  ['Range("A1:A6").DataSeries 3', "1004: Use xlRows or xlColumns for DataSeries."],
  [
    'Range("D1:D3").DataSeries',
    "ends: DataSeries of worksheet error cells is not implemented yet.",
  ],
  [
    'Range("C1:C3").DataSeries Type:=xlChronological, Step:=0.5',
    "1004: Date series requires a whole-number step and a supported date unit.",
  ],
  [
    'Range("A1").AutoFill Worksheets(2).Range("A1:A3")',
    "1004: AutoFill destination must be on the same worksheet.",
  ],
  ['Range("A1").AutoFill Range("A1:A3"), 12', "1004: Choose a valid AutoFill type."],
  [
    'Range("A1").AutoFill Range("B1:B3")',
    "1004: The AutoFill destination must include all starting cells.",
  ],
  [
    'Worksheets(2).Range("E1").FlashFill',
    "1004: Flash Fill needs source data beside the output column.",
  ],
])("%s: %s", (fill, expected) => {
  expect(outcome(fill, { model })).toBe(expected);
});
