import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../../../calculation/testing/small-workbook";
import { SheetValues } from "./sheet-values";

const cells = {
  ...{ A1: "x", A2: "007", A3: "0171 1234567", A4: "3/2/2024" },
  ...{ B1: 5, B2: "1,250.00", B3: "15%", B4: "=TEXT(B1,0)", B5: "7:30", B6: "1/31/2024" },
};

test.each([
  ["SUM(B1:B2)", "B2 is text, and this formula leaves it out."],
  ["IF(B1>0,MAX(B1,B3)*2,0)", "B3 is text, and this formula leaves it out."],
  ["SUM(Prices)", "B2, B3, B5 and 1 more are texts, and this formula leaves them out."],
  ["SUMIF(A1:A4,A4,B1:B4)", "B2 and B3 are texts, and this formula leaves them out."],
  ["SUM('A, B'!A1)", "'A, B'!A1 is text, and this formula leaves it out."],
  ["SUM(B1:INDEX(B1:B3,2))", "B2 is text, and this formula leaves it out."],
  ["SUBTOTAL(3,B1:B3)", ""],
  ["IF(B2>0;1;2)", ""], // can't be read, as its error says
  ["COUNTA(B1:B4)&VLOOKUP(5,B1:B4,1,FALSE)&SUM(A1:A3,Nowhere)", ""],
])("%s: %s", (formula, expected) => {
  const model = smallWorkbook(
    { Sheet1: { ...cells, C1: `=${formula}` }, "A, B": { A1: "$5" } },
    { namedRanges: [{ name: "Prices", sheet: "Sheet1", ref: "B1:B6" }] },
  );
  const values = new SheetValues(model, 0, { editable: true });
  expect(values.leftOut("C1")).toBe(expected);
});

test("a formula that takes too long can be looked at", () => {
  const sums = Array.from({ length: 11 }, (_, row) => [`B${row + 1}`, `=SUM(D${row + 1}:M9999)`]);
  const cells = { ...(Object.fromEntries(sums) as TypedCells), C1: "=SUM(B1:B11)" };
  const values = new SheetValues(smallWorkbook({ Sheet1: cells }), 0, { editable: true });
  expect([values.text("C1"), values.leftOut("C1")]).toEqual(["Calculation paused", ""]);
});
