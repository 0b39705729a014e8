import { expect, test } from "vitest";
import { calculated, smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

const cells = {
  ...{ A1: 1, A2: 2, A3: 3, A4: 4 },
  ...{ B1: 5, B2: 3, B3: 3, B4: 1 },
  ...{ C1: 7, C2: 7, C3: 7, C4: 7 },
  ...{ D1: "text", D2: true, D3: "9" },
  ...{ E1: 1, E2: "=1/0" },
  ...{ F6: 1, G6: 3, H6: 2 },
};

test.each([
  ["MEDIAN(1,2,3,4)", 2.5],
  ["MEDIAN(1.7E+308,1.7E+308)", 1.7e308],
  ['MEDIAN(5,"7")', 6],
  ["MEDIAN(5,TRUE)", 3],
  ['MEDIAN(5,"x")', "#VALUE!"],
  ["MEDIAN(D1:D4)", "#NUM!"],
  ["MEDIAN(A1:A4,D1:D4)", 2.5],
  ["MEDIAN(A1:A4,E1:E2)", "#DIV/0!"],
  ["STDEV(5)", "#DIV/0!"],
  ["STDEV.P(5)", 0],
  ["VAR.S(1,2,3,4)", 5 / 3],
  ["VAR.P(1,2,3,4)", 1.25],
  ["VAR(1000000001,1000000002,1000000003)", 1], // large numbers lose nothing
  ["LARGE(A1:A4,1.5)", 3],
  ["SMALL(A1:A4,1.5)", 1],
  ["LARGE(A1:A4,0)", "#NUM!"],
  ["SMALL(A1:A4,5)", "#NUM!"],
  ["SMALL(E1:E2,1/0)", "#DIV/0!"],
  ["RANK.EQ(3,B1:B4)", 2],
  ["RANK.EQ(3,B1:B4,1)", 2],
  ["RANK.EQ(5,B1:B4,1)", 4],
  ["RANK.EQ(4,B1:B4)", "#N/A"],
  ["MODE(-1,5,2.5,1,-1,2.5,5,1)", 1],
  ["MODE(3,2.5,-1,2.5,-1)", 2.5],
  ["MODE(3,1,2)", 1],
  ["MODE(D1:D4)", "#NUM!"],
  ["PERCENTILE(A1:A4,0.5)", 2.5],
  ["PERCENTILE(A1:A4,1.5)", "#NUM!"],
  ["SUMPRODUCT(A1:A4,B1:B4)", 24],
  ["SUMPRODUCT(A1:B2,B1:C2)", 67],
  ["SUMPRODUCT(5,2)", 10],
  ["SUMPRODUCT(A1:A4,D1:D4)", 0],
  ["SUMPRODUCT(A1:A3,B1:B2)", "#VALUE!"],
  ["SUMPRODUCT(A1:C1,5)", "#VALUE!"],
  ["SUMPRODUCT(Z1)", "#VALUE!"],
  ["SUMPRODUCT(Z1:Z2,E1:E2)", "#DIV/0!"],
  ['SUMPRODUCT((A1:A4="x")*1)', "#ERROR!"],
  ['IFERROR(SUMPRODUCT(--(A1:A4>2),B1:B4),"none")', "#ERROR!"],
  ['IF(SUMPRODUCT((A1:A4="x")*1)=0,1,2)', "#ERROR!"],
  ['SUMPRODUCT(IF(A1:A4<>"x",B1:B4))', "#ERROR!"],
  ["IF(Large,1,1)+SUMPRODUCT(Large*1)", "#ERROR!"], // a name that compares a range
  ["SUMPRODUCT(--ISNUMBER(D1:D4))", "#VALUE!"], // not one answer for all cells
  ['SUMPRODUCT(--ISNUMBER(SEARCH("t",D1:D4)))', "#VALUE!"],
  ["IFERROR(SUMPRODUCT(A1:A4*B1:B4),0)", "#VALUE!"],
  ["SUMPRODUCT(--ISNUMBER(Few))", "#VALUE!"],
  ["LARGE(IF(ISNUMBER(D1:D4),1,A1:A4),1)", "#VALUE!"],
  ["SUMPRODUCT(INDEX(A1:B4,0,1),B1:B4)", 24],
  ["SUMPRODUCT((A1>0)*5)", 5],
  ["CORREL(A1:A4,C1:C4)", "#DIV/0!"],
  ["SLOPE(C1:C4,A1:A4)", 0],
  ["CORREL(A1:A3,F6:H6)", 0.5], // a column with a row
  ["CORREL(A1:A3,B1:B4)", "#N/A"],
  ["INTERCEPT(A1:A4,A1:A4)", 0],
  ["SLOPE(D1:D4,A1:A4)", "#DIV/0!"],
])("%s is %j", (formula, expected) => {
  const namedRanges = [
    { name: "Large", sheet: "Sheet1", formula: "=Sheet1!$A$1:$A$4>2" },
    { name: "Few", sheet: "Sheet1", ref: "A1:A4" },
  ];
  const value = calculated(`=${formula}`, { Sheet1: cells }, { namedRanges });
  if (typeof expected === "number" && expected < 1e300) expect(value).toBeCloseTo(expected, 12);
  else expect(value).toBe(expected);
});

test.each([
  // The expression, the call, each argument and its cells. Calculating with so few is free.
  ["=MEDIAN(A1:A4)", 1 + 2 + 1 + 4],
  ["=SUMPRODUCT(A1:A4,B1:B4)", 1 + 3 + 8],
  ["=CORREL(A1:A4,D1:D4)", 1 + 3 + 8],
])("%s costs %d", (formula, work) => {
  const engine = createWorksheetEngine(smallWorkbook({ Sheet1: cells }), "Sheet1");
  engine.evaluate(formula, "Z1");
  expect(engine.calculationBudget.work).toBe(work);
});
