import { expect, test } from "vitest";
import { smallPackage, type SmallPackage } from "../../../testing/small-package";
import { importWorkbook } from "../import-workbook";

const syntax = "formula syntax or named ranges that are not supported yet";
const limit = "calculations above the local calculation limit; saved cell values are shown";

function reasonFor(rows: string, content: SmallPackage = {}): string {
  const sheets = { Data: `<sheetData>${rows}</sheetData>` };
  return importWorkbook(smallPackage({ sheets, ...content })).reason!;
}

test.each([
  [syntax, "Nowhere", "1"],
  // Other programs take the cell of the same row.
  [syntax, "Prices*2", "6"],
  [syntax, "OFFSET(B1,0,0,2,1)", "3"],
  [syntax, "INDEX(B1:C2,,1)", "0"],
  [syntax, '"1:30"*24', "1.5"],
  // COUNT and IFERROR take errors for an answer: these would show 0.
  [syntax, "COUNT(B:B)", "1"],
  [syntax, "IFERROR(SUM(2:3)/2,0)", "1"],
  [syntax, "COUNT(Q1:Q4!B2)", "1"],
  [limit, "COUNT(B1:B100001)", "1"],
])("%s: =%s", (issue, formula, result) => {
  const cells = `<c r="A1"><f>${formula}</f><v>${result}</v></c><c r="B1"><v>3</v></c>`;
  const reason = reasonFor(`<row r="1">${cells}</row>`, {
    afterSheets:
      '<definedNames><definedName name="Prices">Data!$B$1:$B$9</definedName></definedNames>',
  });
  expect(reason).toContain(`contains ${issue}. It`);
});

test("a workbook that takes too long shows its stored results", () => {
  const sum = (_: unknown, at: number) => `<c><f>SUM(A${at + 1}:CV1000)</f></c>`;
  const sums = Array.from({ length: 12 }, sum).join("");
  expect(reasonFor(`<row r="2000">${sums}</row>`)).toContain(limit);
});

test.each([
  // Saved anew, the cells would have lost the results that they go on from.
  ["formulas that build on their own results", 'iterate="1"', "B1+1"],
  ["formulas that calculate with rounded values", 'fullPrecision="0"', "1/3"],
])("%s", (issue, setting, formula) => {
  const cells = `<c r="A1"><f>${formula}</f><v>100</v></c><c r="B1"><f>A1</f><v>99</v></c>`;
  const row = `<row r="1">${cells}</row>`;
  expect(reasonFor(row, { afterSheets: `<calcPr ${setting}/>` })).toContain(
    `contains ${issue}. It`,
  );
  expect(reasonFor(row)).toBe("");
});

test("a name that the other program didn't know either is no reason", () => {
  const cell = '<c r="A1" t="e"><f>Nowhere</f><v>#NAME?</v></c>';
  expect(reasonFor(`<row r="1">${cell}</row>`)).toBe("");
});
