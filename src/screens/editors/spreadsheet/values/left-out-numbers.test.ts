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

const list = {
  ...{ A1: "Who", A2: "Ann", A3: "Bob", A4: "Ann", A5: "Ann", A6: "Ann" },
  ...{ B1: "Amount", B2: 1, B3: 2, B4: 4, B5: 8, B6: "=SUM(B2:B5)" },
};

test.each([
  ["F2", "=SUM(B2:B4)", "B5"],
  ["F2", '=SUMIF(A2:A4,"Ann",B2:B4)', "B5"],
  ["F2", '=SUMIF(A2:A4,"Bob",B2:B4)', ""], // the line below is Ann's
  ["F2", '=SUMIFS(B3:B4,A3:A4,"Ann",B3:B4,">1")', "B5"], // and not her line of 1
  ["F2", '=COUNTIF(A2:A4,"Ann")', "A5"], // and not the label of the total
  ["F2", '=COUNTIF(A2:A5,"Ann")', ""],
  ["F8", '=COUNTIF(B2:B4,">5")', "B5"],
  ["F8", '=COUNTIF(A2:A4,"*")', ""], // which a heading below would meet, too
  ["F8", '=COUNTIF(A2:A4,"<>Bob")', ""],
  ["C4", "=SUM(B$2:B4)", ""], // C3 is the running total before it
  ["E3", "=SUM(B2:B3)", ""], // E5 adds up the next group
])("beside a list, %s %s leaves out %j", (address, formula, leftOut) => {
  const cells = { ...list, C3: "=SUM(B$2:B3)", E5: "=SUM(B4:B5)", [address]: formula };
  const values = new SheetValues(smallWorkbook({ Sheet1: cells }), 0, { editable: true });
  const remark = leftOut && `This formula leaves out ${leftOut}, right beside its range.`;
  expect(values.leftOut(address)).toBe(remark);
});

test("a summary of another worksheet also says which rows it leaves out", () => {
  const summary = { A1: '=SUMIF(List!A2:A4,"Ann",List!B2:B4)', A3: "=SUM(List!B2:B5)" };
  const values = new SheetValues(smallWorkbook({ Summary: summary, List: list }), 0, {
    editable: true,
  });
  const reason = "This formula leaves out List!B5, right beside its range.";
  expect([values.leftOut("A1"), values.leftOut("A3")]).toEqual([reason, ""]);
});
