import { expect, test } from "vitest";
import { calculated, type TypedCells } from "../../calculation/testing/small-workbook";

const cells: TypedCells = {
  A1: 1,
  A2: "x",
  B1: "2",
  B2: { value: "", type: "text" },
  B3: 0,
  B4: "=1/0",
  C1: "=NA()",
  C2: 7,
  C3: { value: "#REF!", type: "error" },
  D1: 5,
  D2: 6,
  D3: true,
  E1: "=1E308",
};

test.each([
  ["SUM(A1:A3)", 1],
  ['SUM(1,"2",TRUE)', 4],
  ['SUM(" 2 ")', 2],
  ['SUM("x")', "#VALUE!"],
  ['SUM("1,000")', "#VALUE!"],
  ["SUM(+A1:A3)", "#VALUE!"], // a plus makes cells plain values
  ["SUM(C1:C3)", "#N/A"],
  ["SUM(1/0,NA())", "#DIV/0!"],
  ["SUM(E1,E1)", "#NUM!"],
  ["SUM(D1:D3)", 11],
  ["SUM(IFERROR(C1:C2,3))", 10],
  ["SUM(IF(ISERROR(A1:B4),0,1))", "#VALUE!"], // not one answer for all cells
  ["MAX(IF(D1:D3>5,D1:D3))", "#ERROR!"],
  ["SUM(COUNTIF(D1:D3,5)*2,-MAX(D1:D2))", -4],
  ["SUM(SWITCH(2,1,A1:A2,2,D1:D3))", 11], // one of several ranges
  ["SUM(SWITCH(3,1,A1:A2,D1:D3))", 11],
  ["SUM(SWITCH(1,D1:D3,1))", "#VALUE!"],
  ["SUM(XLOOKUP(9,D1:D3,D1:D3,D1:D3))", 11],
  ["SUM(TYPE(D1:D3))", 64],
  ['COUNT(1,"2","x",TRUE)', 3],
  ["COUNT(1,)", 2],
  ["COUNT(1/0,1)", 1],
  ["COUNT(C1:C3)", 1],
  ["COUNT(A3:A5)", 0],
  ["COUNT(+A3:A5)", 3],
  ["COUNT(IF(TRUE))", "#VALUE!"],
  ["COUNTA(A1:A3,C1)", 3],
  ['COUNTA("")', 1],
  ["COUNTA(,)", 2],
  ["COUNTBLANK(B1:B5)", 2],
  ["COUNTBLANK(IFERROR(A3:A5,0))", 3],
  ["COUNTBLANK(A1,A2)", "#VALUE!"],
  ["AVERAGE(D1:D3)", 5.5],
  ["AVERAGE(A2:A3)", "#DIV/0!"],
  ["AVERAGE(A2:A3,)", 0],
  ["MIN(A2:A3)", 0],
  ["MIN(D1:D2,)", 0],
  ["MAX(-5)", -5],
  ["PRODUCT(D1:D3,2)", 60],
  ["PRODUCT(A2:A3)", 0],
  ["PRODUCT(1E200,1E200)", "#NUM!"],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});
