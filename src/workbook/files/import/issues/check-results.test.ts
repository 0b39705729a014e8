import { expect, test } from "vitest";
import { smallPackage, type SmallPackage } from "../../../testing/small-package";
import { importWorkbook } from "../import-workbook";

const syntax = "formula syntax or named ranges that are not supported yet";
const others = "formulas that give other results here, the first in Data!A1";
const limit = "calculations above the local calculation limit; saved cell values are shown";

function reasonFor(rows: string, content: SmallPackage = {}): string {
  const sheets = { Data: `<sheetData>${rows}</sheetData>` };
  return importWorkbook(smallPackage({ sheets, ...content })).reason!;
}

test.each([
  [syntax, "Nowhere", "1"],
  // COUNT and IFERROR take errors for an answer: these would show 0.
  [syntax, "COUNT(B:B)", "1"],
  [syntax, "IFERROR(SUM(2:3)/2,0)", "1"],
  [syntax, "COUNT(Q1:Q4!B2)", "1"],
  [limit, "COUNT(B1:B100001)", "1"],
  // Other programs take the cell of the same row.
  [others, "Prices*2", "6"],
  [others, "OFFSET(B1,0,0,2,1)", "3"],
  [others, "INDEX(B1:C2,,1)", "0"],
  [others, '"1:30"*24', "1.5"],
  // They read numbers in texts.
  [others, 'COUNTIF(B1:B2,">5/6/1900")', "1"],
  [others, "1/83000000", "0"], // small, but no rest of a sum
])("%s: =%s", (issue, formula, result) => {
  const cells = `<c r="A1"><f>${formula.replaceAll(">", "&gt;")}</f><v>${result}</v></c><c r="B1"><v>3</v></c><c r="D1"><f>B1</f><v>3</v></c>`;
  const reason = reasonFor(`<row r="1">${cells}</row>`, {
    afterSheets:
      '<definedNames><definedName name="Prices">Data!$B$1:$B$9</definedName></definedNames>',
  });
  expect(reason).toContain(`contains ${issue}. It`);
});

test("the cell is named from which other results come", () => {
  const total = '<c r="A1"><f>SUM(B1:B2)</f><v>10</v></c>';
  const cause = '<c r="B1"><f>1+1</f><v>3</v></c>';
  const row = `<row r="1">${total}${cause}</row><row r="2"><c r="B2"><v>7</v></c></row>`;
  expect(reasonFor(row)).toContain("the first in Data!B1. It");
});

test.each([
  ["the clock", "YEAR(TODAY())", "<v>2019</v>"],
  ["a lookup of today", "MATCH(TODAY(),B1:C1,0)", "<v>1</v>"],
  ["no stored result", "B1", "<v></v>"],
  ["digits that nobody stores", "B1/3", "<v>333333.366666667</v>"],
  ["what is left where numbers cancel each other out", "SUM(B1:C1)-1000000-0.3", "<v>0</v>"],
  ["an equal amount that was added up", "IF(0.1+0.2=0.3,1,2)", "<v>1</v>"],
  ["the same in a long sum", `B1-B1${"+B2".repeat(2_700)}`, "<v>0.00000000003</v>"],
  ["a yes that is stored as a number", "B1>C1", "<v>1</v>"],
  ["cells that lead back to themselves", "A1+1", "<v>0</v>"],
])("%s is no reason", (_, formula, result) => {
  const cells = `<c r="B1"><v>1000000.1</v></c><c r="C1"><v>0.2</v></c>`;
  const row = `<row r="1"><c r="A1"><f>${formula.replace(">", "&gt;")}</f>${result}</c>${cells}</row>`;
  expect(reasonFor(row)).toBe("");
});

test.each([
  ["half an emoji, which no model can hold", 'REPLACE("😀",1,1,"")', "_xDE00_"],
  ["the last digit in a text", '1/3&amp;" of it"', "0.333333333333334 of it"],
])("%s is no reason", (_, formula, result) => {
  const cell = `<c r="A1" t="str"><f>${formula}</f><v>${result}</v></c>`;
  expect(reasonFor(`<row r="1">${cell}</row>`)).toBe("");
});

test("results that the file calls old are no reason", () => {
  const row = '<row r="1"><c r="A1"><f>1+1</f><v>3</v></c></row>';
  expect(reasonFor(row)).toContain(others);
  expect(reasonFor(row, { afterSheets: '<calcPr fullCalcOnLoad="1"/>' })).toBe("");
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
  expect(reasonFor(`<row r="1">${cells}</row>`, { afterSheets: `<calcPr ${setting}/>` })).toContain(
    `contains ${issue}. It`,
  );
});

test("a name that the other program didn't know either is no reason, whoever reads it first", () => {
  const reader = '<c r="A1"><f>IFERROR(B1,0)</f><v>0</v></c>';
  const cell = '<c r="B1" t="e"><f>Nowhere</f><v>#NAME?</v></c>';
  expect(reasonFor(`<row r="1">${reader}${cell}</row>`)).toBe("");
});
