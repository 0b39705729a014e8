import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../../../calculation/testing/small-workbook";
import { SheetValues } from "./sheet-values";

const cells = {
  ...{ A1: "x", A2: "007", A3: "0171 1234567", A4: "3/2/2024" },
  ...{ B1: 5, B2: "1,250.00", B3: "15%", B4: "=TEXT(B1,0)", B5: "7:30", B6: "1/31/2024" },
};

test.each([
  ["B2", "This is text, which sums leave out. Type 1250 instead."],
  ["B3", "This is text, which sums leave out. Type 0.15 instead."],
  ["B5", "This is text, which sums leave out. Type 7.5 for the hours."],
  ["B6", "This is text, which sums leave out. Type =DATE(2024,1,31) and choose the format Date."],
  [
    "A4",
    "This is text, which sums leave out. Type the date as in =DATE(2024,12,31) and choose the format Date.",
  ],
  ["B1", ""],
  ["B4", ""], // a text on purpose
  ["A1", ""],
  ["A2", ""],
  ["A3", ""],
  ["SUM(B1:B2)", "B2 is text, and this formula leaves it out."],
  ["IF(B1>0,MAX(B1,B3)*2,0)", "B3 is text, and this formula leaves it out."],
  ["AVERAGE(B1:B4)", "B2, B3 and B4 are texts, and this formula leaves them out."],
  ["SUM(Prices)", "B2, B3, B4 and 2 more are texts, and this formula leaves them out."],
  [
    'SUMIF(A1:A4,A4,B1:B4)+COUNTIF(A1:A4,"<>5")',
    "B2, B3 and B4 are texts, and this formula leaves them out.",
  ],
  ['COUNTIF(B1:B2,">"&B1)', "B2 is text, and this formula leaves it out."],
  ["B2*2+B1", "This formula can't calculate with B2, which is text."],
  ["B4*2", ""], // the text of a whole number will do
  ["SUBTOTAL(3,B1:B3)", ""],
  ["IF(B2>0;1;2)", ""], // can't be read, as its error says
  ["SUM('A, B'!A1)", "'A, B'!A1 is text, and this formula leaves it out."],
  ["'A, B'!A1*2", "This formula can't calculate with 'A, B'!A1, which is text."],
  ["COUNTA(B1:B4)&VLOOKUP(5,B1:B4,1,FALSE)&SUM(A1:A3,Nowhere)", ""],
  ["SUM(B1:INDEX(B1:B3,2))", "B2 is text, and this formula leaves it out."],
  ['COUNTIF(B1:B2,">2000")', ""],
  ['COUNTIF(B1:B6,">$100.00")', ""], // reads them too
  ["COUNTIF(B2:B6,DATE(2024,1,31))", "B6 is text, and this formula leaves it out."],
  ["COUNTIF(A4,DATE(2024,3,2))+0", "A4 is text, and this formula leaves it out."],
  ['IF(B2>2000,"large","small")', "B2 is text, and this formula compares it as such."],
  ["B6<DATE(2024,2,1)", "B6 is text, and this formula compares it as such."],
  ['OR(A4<"10/1/2024",B6=45322)', "A4 and B6 are texts, and this formula compares them as such."],
  ['IF(B2="","",IF(B2>1000,B3="15%",B2=B2))', ""], // as it would with numbers
  ['AND(A1<B2,A4=A4,A2<>"")', ""],
])("%s: %s", (cell, expected) => {
  const isCell = cell in cells;
  const model = smallWorkbook(
    { Sheet1: { ...cells, ...(!isCell && { C1: `=${cell}` }) }, "A, B": { A1: "$5" } },
    { namedRanges: [{ name: "Prices", sheet: "Sheet1", ref: "B1:B6" }] },
  );
  const values = new SheetValues(model, 0, { editable: true });
  expect(values.leftOut(isCell ? cell : "C1")).toBe(expected);
});

test("a formula that takes too long can be looked at", () => {
  const sums = Array.from({ length: 11 }, (_, row) => [`B${row + 1}`, `=SUM(D${row + 1}:M9999)`]);
  const cells = { ...(Object.fromEntries(sums) as TypedCells), C1: "=SUM(B1:B11)" };
  const values = new SheetValues(smallWorkbook({ Sheet1: cells }), 0, { editable: true });
  expect([values.text("C1"), values.leftOut("C1")]).toEqual(["Calculation paused", ""]);
});
