import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../calculation/testing/small-workbook";
import { SheetValues } from "./sheet-values";

test.each<[string, (string | number)[], string]>([
  ["a row below the last one", ["Amount", 5, 7, 500, "=SUM(A2:A3)*1.19"], "A4"],
  ["a row at the upper edge", ["Amount", 500, 5, 7, "=SUM(A3:A4)"], "A2"],
  ["rows below a total on top", ["=SUM(A3:A4)", "Amount", 5, 7, 500, "=B6*2"], "A5 and A6"],
  ["a row above a calculated end", ["Amount", 500, 5, 7, "=SUM(A3:OFFSET(A5,-1,0))"], "A2"],
  ["a year", [2024, 5, 7, "=SUM(A2:A3)"], ""],
  ["behind a blank cell", ["Amount", 5, 7, "", 9, "=SUM(A2:A3)"], ""],
  ["behind a heading", ["Rent", 900, "Others", 5, 7, "=SUM(A4:A5)"], ""],
  ["another total", ["Amount", 5, 7, "=SUM(A2:A3)", 3, 4, "=SUM(A5:A6)"], ""],
  ["income above costs", ["Amount", 900, 5, 7, "=SUM(A3:A4)", "=A2-A5"], ""],
  ["the next group", ["Amount", 3, "=SUM(A4:A5)", 1, 2, 9], ""],
  ["two ranges", ["Amount", 5, 7, 500, 3, "=SUM(A2:A3,A4:A5)"], ""],
])("%s beside the range of a total: %j", (_, column, leftOut) => {
  const cells = Object.fromEntries(column.map((cell, row) => [`A${row + 1}`, cell]));
  const total = Object.keys(cells).find((address) => String(cells[address]).startsWith("=SUM"))!;
  const values = new SheetValues(smallWorkbook({ Sheet1: cells }), 0, { editable: true });
  const remark = leftOut && `This formula leaves out ${leftOut}, right beside its range.`;
  expect(values.leftOut(total)).toBe(remark);
});
