import { expect, test } from "vitest";
import { calculated } from "../../calculation/testing/small-workbook";

const cells = { A2: "=NA()", A3: "", B1: "0".repeat(257) };

test.each([
  ['VALUE("1,234.5")', 1234.5],
  ['VALUE(" 50% ")', 0.5],
  ['VALUE("-$12")', -12],
  ['VALUE("12,34")', "#VALUE!"],
  ["VALUE(A1)", 0],
  ["VALUE(A3)", "#VALUE!"],
  ["VALUE(TRUE)", "#VALUE!"],
  ["VALUE(A1:A2)", "#VALUE!"],
  ['TEXT("abc","0.00")', "abc"],
  ['TEXT("","0.00")', ""],
  ['TEXT(TRUE,"0.00")', "TRUE"],
  ['TEXT(" 1,200 ","0.00")', "1200.00"],
  ['TEXT(1234.567,"#,##0.00")', "1,234.57"],
  ["TEXT(5.4,A1)", "5"], // a blank cell is the format 0
  ["TEXT(5.4,0.00)", "5"],
  ['TEXT(5,"")', ""],
  ['TEXT(A1:A2,"0")', "#VALUE!"],
  ["TEXT(A2,1/0)", "#N/A"],
  ["TEXT(5,1/0)", "#DIV/0!"],
  ['TEXT(5,"[")', "#VALUE!"],
  ["TEXT(5,B1)", "#VALUE!"], // longer than a cell's format may be
  ['TEXT(-1,"yyyy-mm-dd")', "#VALUE!"],
  ['TEXT(45000,"yyyy-mm-dd")', "2023-03-15"],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});

test("dates count from 1904 where the workbook does, elapsed time from zero", () => {
  const text = (code: string) =>
    calculated(`=TEXT(DATE(2024,5,6),"${code}")`, undefined, { date1904: true });
  expect(text("yyyy-mm-dd")).toBe("2024-05-06");
  expect(text("[h]")).toBe(String(43_956 * 24));
});
