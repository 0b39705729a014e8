import { expect, test } from "vitest";
import { smallWorkbook, type TypedCells } from "../../../../calculation/testing/small-workbook";
import { SheetValues } from "./sheet-values";

const cells: TypedCells = {
  ...{ A1: "Day", A2: "12/31/2025", A3: "1/15/2026", A4: 46_053, A5: 46_081 }, // from 31 January on
  ...{ B1: "Amount", B2: 5, B3: "1,250.00", B4: "7", B5: 9, C2: "Room 5", C3: "007" },
  ...{ D2: "12,50", D3: { value: "7", type: "text", format: { numberFormat: "text" } } },
};

function remark(formula: string, editable = true): string {
  const namedRanges = [{ name: "Amounts", sheet: "Sheet1", ref: "B1:B5" }];
  const model = smallWorkbook({ Sheet1: { ...cells, E1: `=${formula}` } }, { namedRanges });
  return new SheetValues(model, 0, { editable }).remark("E1");
}

test.each([
  ["SUM(B2:B5)", "B3 and B4 are texts, so this formula misses their values. Copy them and press"],
  ["SUM(Amounts)/2", "B3 and B4 are texts"],
  ['SUMIFS(B2:B5,A2:A5,">="&DATE(2026,1,1),C2:C5,"Room*")', "B3, B4, A2 and 1 more are texts"],
  ["COUNTIF(A2:A5,A4)", "A2 and A3 are texts"],
  ["COUNTIF(B2:B4,7)", "B3 is text"], // finds the other one
])("%s: %s", (formula, beginning) => {
  expect(remark(formula).slice(0, beginning.length)).toBe(beginning);
  expect(remark(formula, false)).toBe(""); // nobody can change the cells
});

test.each([
  'COUNTIF(A2:A5,"1/15/2026")', // finds the text, too
  "IF(ISTEXT(B3),TYPE(B3),COUNTA(B2:B5))",
  'IF(B3>2000,"large",LEFT(A2,2)&B4)',
  "SUM(B2,C2:C3)",
  "SUM(B2:B3;1)", // can't be read, as its error says
])("nothing is said of %s", (formula) => expect(remark(formula)).toBe(""));

test("texts that would be texts again aren't to be entered anew", () => {
  expect(remark("SUM(D2:D3)")).toBe("D2 and D3 are texts, so this formula misses their values.");
});
