import { expect, test } from "vitest";
import {
  calculated,
  smallWorkbook,
  type TypedCells,
} from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

const cells = {
  ...{ A1: "a", A2: "B", A3: "c" },
  ...{ B1: 1, B2: 2, B3: 3 },
  ...{ C1: "=1/0", C2: "=NA()", C3: true },
  D1: '=SUMPRODUCT((B1:B3="x")*1)', // fails without being a worksheet error
};

test.each([
  ["ISERROR(1/0)", true],
  ["ISERROR(B1:C1)", true],
  ["ISERROR(Z1)", false],
  ["ISERROR(D1)", true],
  ["ISERR(D1)", true],
  ["ISERR(NA())", false],
  ["ISERR(1)", false],
  ["ISNA(NA())", true],
  ["ISNA(C1:C2)", false], // the first error decides
  ["ISERROR()", "#VALUE!"],
  ["N(C3)", 1],
  ['N("7")', 0],
  ["N(B1:B3)", "#VALUE!"],
  ["N(1/0)", "#DIV/0!"],
  ['SWITCH(2,1,"a",2,"b")', "b"],
  ['SWITCH(3,1,"a","none")', "none"],
  ['SWITCH(3,1,"a")', "#N/A"],
  ['SWITCH("A","a",1)', 1],
  ['SWITCH(1,"1","x")', "#N/A"],
  ['SWITCH(1,1,"x",1/0,"y")', "x"],
  ["SWITCH(1,2)", "#VALUE!"],
  ["ROUND(SWITCH(1,1,Z1),0)", 0], // a blank cell
  ["SWITCH(1,2,3,Z1)>1", false],
  ['SWITCH(1,1,Z1)&"x"', "x"],
  ['SWITCH(B1:B3,B1:B3,"x")', "#VALUE!"], // a list equals nothing
  ['XLOOKUP("b",A1:A3,B1:B3)', 2],
  ['XLOOKUP("x",A1:A3,B1:B3)', "#N/A"],
  ['XLOOKUP("x",A1:A3,B1:B3,"none")', "none"],
  ['XLOOKUP("x",A1:A3,B1:B3,,0)', ""],
  ['XLOOKUP("?",A1:A3,B1:B3,,2)', 1],
  ['XLOOKUP("b",A1:A3,B1:B2)', "#VALUE!"],
  ['XLOOKUP("b",A1:A3,C1:C3)', "#N/A"],
  ['XLOOKUP("b",A1:A3,B1:B3,1/0)', 2],
  ['XLOOKUP("b",Unknown,B1:B3,"none")', "#NAME?"],
  ['XLOOKUP("b",A1:A3,Unknown)', "#NAME?"],
  ['XMATCH("b",Unknown)', "#NAME?"],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});

function column(...values: (string | number | boolean)[]): TypedCells {
  return Object.fromEntries(values.map((value, row) => [`A${row + 1}`, value]));
}

test.each([
  [[10, 20, 30], "25,A1:A3", "#N/A"],
  [[10, 20, 30], "25,A1:A3,-1", 2],
  [[10, 20, 30], "25,A1:A3,1", 3],
  [[10, 20, 30], "20,A1:A3,0,2", 2],
  [[30, 20, 10], "15,A1:A3,-1,-1", 3],
  [[20, 10, 20], "20,A1:A3", 1],
  [[20, 10, 20], "20,A1:A3,0,-1", 3],
  [[20, 10, 20], "25,A1:A3,-1", 1],
  [["Amount", 10, 20], "15,A1:A3,1", 3], // a heading is no larger number
  [[10, 20, "c"], '"b",A1:A3,1', 3], // nor is a number a larger text
  [["", 5], "3,A1:A2,-1", 1], // an empty text counts as 0
  [["1", 1], "1,A1:A2", 2],
  [["1", 1], "1,A1:A2,2", 1],
  [[true], '"TRUE",A1,2', 1],
  [[1, 2], "1,A1:A2,3", "#VALUE!"],
  [[1, 2], "1,A1:A2,0,0", "#VALUE!"],
  [[1, 2], "1,A1:A2,2,-2", "#VALUE!"],
])("in %j XMATCH(%s) is %j", (values, args, expected) => {
  expect(calculated(`=XMATCH(${args})`, { Sheet1: column(...values) })).toBe(expected);
});

test("XLOOKUP charges for its list, and for the one result that it takes", () => {
  const engine = createWorksheetEngine(smallWorkbook({ Sheet1: cells }), "Sheet1");
  engine.evaluate('=XLOOKUP("b",A1:A3,B1:B3)', "Z1");
  // The expression 1, the call 4, the key 1, the list 1 and its cells 3, what is found 1 + 1.
  expect(engine.calculationBudget.work).toBe(1 + 4 + 1 + 4 + 2);
});
