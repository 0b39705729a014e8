import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../calculation/testing/small-workbook";
import { SheetValues } from "./sheet-values";

test.each([
  ["=B2*3", "6"],
  ["=DATE(2026,12,31)", "12/31/26"],
  ["=SUM(A1:A9)", "#CIRCULAR!"],
  ["=B1", "#CIRCULAR!"], // which reads the cell
  ["=IF(A2;1;2)", "Separate the parts with commas instead of semicolons."],
])("%s is tried out as if it stood in its cell", (formula, result) => {
  const model = smallWorkbook({ Sheet1: { A1: 5, B1: "=A1*2", B2: 2 } });
  const values = new SheetValues(model, 0, { editable: true });
  expect(values.value("B1")).toBe(10);
  expect(values.preview(formula, "A1")).toBe(result);
});
