import { expect, test, vi } from "vitest";
import { smallWorkbook, type TypedCells } from "../../../../calculation/testing/small-workbook";
import { SheetValues } from "./sheet-values";

const cells: TypedCells = {
  ...{ F1: "1,250.00", F2: 5 },
  ...{ A1: "Day", A2: "12/31/2025", A3: "1/15/2026", A4: 46_053, A5: 46_081 }, // from 31 January on
  ...{ B1: "Amount", B2: 5, B3: "1,250.00", B4: "7", B5: 9, C2: "Room 5", C3: "007", C4: "TRUE" },
  ...{
    D1: "2025",
    D2: 5,
    D3: "12,50",
    D4: { value: "7", type: "text", format: { numberFormat: "text" } },
  },
  ...{ G1: "2026 Plan", G2: 5, G3: "1,250.50 KM", G4: "30 min", G5: "12 cartons" },
};

function remark(formula: string, editable = true): string {
  const namedRanges = [{ name: "Amounts", sheet: "Sheet1", ref: "B1:B5" }];
  const model = smallWorkbook({ Sheet1: { ...cells, E1: `=${formula}` } }, { namedRanges });
  return new SheetValues(model, 0, { editable }).remark("E1");
}

test.each([
  ["SUM(B2:B5)", "B3 and B4 are texts, so this formula misses their values. Copy them and press"],
  ["SUBTOTAL(109,Amounts)/2", "B3 and B4 are texts"],
  ["SUM(F1:F2)", "F1 is text"], // and no heading
  ["SUM(G1:G5)", "G3 and G4 are texts, so this formula misses their values."],
  ['SUMIFS(B2:B5,A2:A5,">="&DATE(2026,1,1))', "A3, B3 and B4 are texts"],
  ['COUNTIF(A2:A5,"<"&A4)', "A2 and A3 are texts"],
  ['SUMIF(B2:B5,">8")', "B3 is text"],
  ["B2+B3*2", "B3 is text"],
  ["ROUND(D3,0)", "D3 is text"],
  ["PMT(0.01,12,-B3)", "B3 is text"],
  ['IF(A3<A4,"overdue","open")', "A3 is text"],
])("%s: %s", (formula, beginning) => {
  expect(remark(formula).slice(0, beginning.length)).toBe(beginning);
  expect(remark(formula, false)).toBe(""); // nobody can change the cells
});

test.each([
  ["COUNTIF(A2:A5,A4)", "another day"],
  ["COUNTIF(B2:B4,7)", "finds the text, too"],
  ['SUMIFS(B2:B5,A2:A5,"<1/1/2026",C2:C5,"Hall*")', "no line meets both"],
  ["SUM(IF(ISTEXT(B3),0,B3),B4*1,VALUE(B3))", "made for texts"],
  ["COUNTA(B2:B5)-COUNT(B2:B5)", "counts the texts"],
  ["SUBTOTAL(103,B2:B5)", "counts all"],
  ["SUM(D1:D2)", "a heading"],
  ["COUNTIF(G2:G5,30)+(G4>G3)", "30 a is another house than 30"],
  ["SUM(B2,C2:C4)", "no amounts"],
  ['IF(B3>"",LEFT(A2,2)&B4,ROUND(B3,0)*B4)', "asks for texts, or reads the number in them"],
  ["SUM(B2:B3;1)", "can't be read, as its error says"],
])("nothing is said of %s: %s", (formula) => expect(remark(formula)).toBe(""));

test("texts that would be texts again aren't to be entered anew", () => {
  expect(remark("SUM(D2:D4)")).toBe("D3 and D4 are texts, so this formula misses their values.");
});

test("where people write 1,5, the 1.125 of a macro isn't taken for 1125", async () => {
  vi.stubEnv("LC_ALL", "de_DE.UTF-8");
  vi.resetModules();
  const { SheetValues } = await import("./sheet-values");
  vi.unstubAllEnvs();
  vi.resetModules(); // other test files share this process, and are written for Americans
  const model = smallWorkbook({
    Sheet1: { A1: 5, A2: "1.125", A3: "=SUM(A1:A2)", B3: "=ROUND(A2,0)" },
  });
  expect(new SheetValues(model, 0, { editable: true }).remark("A3")).toMatch(
    "If 1.125 means 1125, copy it and press",
  );
});
