import { expect, test } from "vitest";
import { calculated } from "../../calculation/testing/small-workbook";

test.each([
  ["ADDRESS(2,3)", "$C$2"],
  ["ADDRESS(2.9,3,2)", "C$2"],
  ["ADDRESS(2,3,3)", "$C2"],
  ["ADDRESS(2,3,4.9)", "C2"],
  ["ADDRESS(2,3,1,FALSE)", "R2C3"],
  ["ADDRESS(2,3,2,D1)", "R2C[3]"], // a blank cell is FALSE
  ["ADDRESS(-2.5,3,4,FALSE)", "R[-3]C[3]"],
  ["ADDRESS(0,1,4,FALSE)", "RC[1]"],
  ["ADDRESS(0,1)", "#VALUE!"],
  ["ADDRESS(0,1,4)", "#VALUE!"],
  ["ADDRESS(1048576,16384)", "$XFD$1048576"],
  ["ADDRESS(1048577,1)", "#VALUE!"],
  ["ADDRESS(1,16385)", "#VALUE!"],
  ["ADDRESS(1,-16384,4,FALSE)", "#VALUE!"],
  ["ADDRESS(1,1,0)", "#VALUE!"],
  ["ADDRESS(1,1,5,1/0)", "#DIV/0!"],
  ['ADDRESS(1,1,,"true")', "$A$1"],
  ['ADDRESS(1,1,1,"yes")', "#VALUE!"],
  ["OFFSET(A1,1,1)", 5],
  ["CONCAT(OFFSET(A1,1,0,2,2))", "458"], // row by row
  ["SUM(OFFSET(B3,0,0,-2,1))", 13],
  ["SUM(OFFSET(C3,0,0,1,-3))", 17],
  ["OFFSET(A1,-1,0)", "#REF!"],
  ["OFFSET(A1,0,0,-2,1)", "#REF!"],
  ["OFFSET(A1,0,0,0.5,1)", "#REF!"],
  ["OFFSET(A1,0,0,1.9,)", 1],
  ["OFFSET(A1,1048576,0)", "#REF!"],
  ["OFFSET(A1,1E+300,0)", "#REF!"],
  ["OFFSET(5,1,1)", "#VALUE!"],
  ["OFFSET(Nothing,1,1)", "#NAME?"],
  ["OFFSET(A1,B1:B2,1)", "#VALUE!"],
  ["OFFSET(OFFSET(A1,1,0),0,1)", 5],
  ["SUM(A1:OFFSET(A1,1,1))", 12],
  ["OFFSET(E1,0,0,2,1)", "#DIV/0!"],
  ["ROW()", 99],
  ["COLUMN()", 26],
  ["ROW(B2:D9)", 2],
  ["COLUMN(OFFSET(A1,0,2))", 3],
  ["ROW(5)", "#REF!"],
  ["ROW(Nothing)", "#NAME?"],
  ["ROWS(B2:D9)", 8],
  ["COLUMNS(B2:D9)", 3],
  ["ROWS(5)", 1],
  ["ROWS(1/0)", "#DIV/0!"],
  ["ROWS(A1:A100001)", "#NUM!"],
  ["ISFORMULA(E1:F1)", true],
  ["ISFORMULA(A1)", false],
  ["FORMULATEXT(E1)", "=1/0"],
  ["FORMULATEXT(A1)", "#N/A"],
])("%s is %j", (formula, expected) => {
  const cells = { A1: 1, A2: 4, B1: 2, B2: 5, B3: 8, C3: 9, E1: "=1/0", E2: "=NA()" };
  expect(calculated(`=${formula}`, { Sheet1: cells })).toEqual(expected);
});

test.each([
  ["Sheet1", "Sheet1!"],
  ["Übersicht", "Übersicht!"],
  ["My Sheet", "'My Sheet'!"],
  ["Bob's", "'Bob''s'!"],
  ["2024", "'2024'!"],
  ["A1", "'A1'!"],
  ["XFE1", "XFE1!"],
  ["r2c3", "'r2c3'!"],
  ["R0C0", "R0C0!"],
  ["R0C", "'R0C'!"],
  ["R1C16385", "R1C16385!"],
  ["RC", "'RC'!"],
  ["true", "'true'!"],
  ["[Book1]Sheet1", "[Book1]Sheet1!"],
  ["[Book1]A1", "[Book1]A1!"],
  ["[Book1]", "[Book1]!"],
  ["[Book 1]Sheet1", "'[Book 1]Sheet1'!"],
  ["", ""],
])("before an address the sheet %j is %s", (sheet, prefix) => {
  const formula = sheet ? `=ADDRESS(1,1,1,TRUE,"${sheet}")` : "=ADDRESS(1,1,1,TRUE,)";
  expect(calculated(formula)).toBe(`${prefix}$A$1`);
});

test("a defined name knows the cell that uses it", () => {
  const namedRanges = [{ name: "Here", sheet: "Sheet1", formula: "=ROW()" }];
  expect(calculated("=Here", undefined, { namedRanges })).toBe(99);
});
