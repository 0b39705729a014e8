import { expect, test } from "vitest";
import { worksheetNumberLiteral } from "./number-literal";
import { calculated } from "./testing/small-workbook";

test.each([
  ["2^3^2", 64],
  ["-2^2", 4],
  ["2^-1", 0.5],
  ["50%%", 0.005],
  ["--1", 1],
  ["-5%", -0.05],
  ["(1+2)%*100", 3],
  ["2+3*4-1", 13],
  ["10-4-3", 3],
  ["1&2+3", "15"],
  ['"a""b"&TRUE', 'a"bTRUE'],
  ['+"x"', "x"],
  ['-"x"', "#NUM!"],
  ['"x"*1>0', "#NUM!"],
  ["1/0", "#DIV/0!"],
  ['1/""', "#DIV/0!"],
  ["1e308*10", "#NUM!"],
  ["1e400", "#NUM!"],
  ["A1=0", true],
  ["A1=FALSE", true],
  ['A1=""', true],
  ["A1=A1", true],
  ["0=A1=TRUE", true],
  ['"Straße"="STRASSE"', false],
  ['"a"="A"', true],
  ['1<"a"', true],
  ['"a"<TRUE', true],
  ["1=TRUE", false],
  ["1=1=TRUE", true],
  ["B1:B1=5", true],
  ["B1:B1<>B1:B1", false],
  ["B1:B1>3", true],
  ["(((B1)))", 5],
  ["$b$01", 5],
  [' B1\n+\t"1"', 6],
  ['LEN("a\tb\n")', 4],
  ["sum (B1 : A1)", 5],
  ["log10(100)", 2],
  ["true", true],
  ["#N/A", "#N/A"],
  ["'Sheet1'!#DIV/0!", "#DIV/0!"],
  ["xfe1", "#NAME?"],
  ["1 2", "#ERROR!"],
  ["1)", "#ERROR!"],
  ["(1", "#ERROR!"],
  ["(1,2)", "#ERROR!"],
  ['"a', "#ERROR!"],
  ["", "#ERROR!"],
  ["2*", "#ERROR!"],
  [`${" ".repeat(16_384)}1`, 1],
])("%s is %j", (expression, expected) => {
  expect(calculated(`=${expression}`, { Sheet1: { B1: 5 } })).toBe(expected);
});

test.each([
  ["12345678901234567890", 12345678901234500000],
  ["0.1234567890123456789", 0.123456789012345],
  ["1.99999999999999999", 1.99999999999999],
  ["1234567890123456e-3", 1234567890123.45],
  ["000000000000000001.50", 1.5],
])("the number %s counts as %d", (text, value) => {
  expect(worksheetNumberLiteral(text)).toBe(value);
});
