import { expect, test } from "vitest";
import { calculated, smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";

const cells = {
  A1: "x".repeat(32_767),
  B1: "a",
  C1: 2,
  B3: true,
  D1: "-",
  D2: "+",
  E1: "12",
  E2: true,
};

test.each([
  ["GCD(12.7,18.2)", 6],
  ["GCD(0,0)", 0],
  ["GCD(0,5)", 5],
  ["GCD(-1,4)", "#NUM!"],
  ["GCD(2^53+2,4)", "#NUM!"],
  ["GCD(TRUE,4)", "#VALUE!"],
  ["GCD(E1,18)", 6], // a cell's text counts
  ["GCD(E1:E2)", "#VALUE!"],
  ['GCD("1,200",18)', "#VALUE!"],
  ['GCD("0x10",4)', 4],
  ['GCD(" ",4)', "#VALUE!"],
  ["GCD(Z1:Z3)", "#VALUE!"],
  ["GCD(Z1:Z3,4)", 4],
  ["LCM(4,6)", 12],
  ["LCM(4,0)", 0],
  ["LCM(2^53,1)", 2 ** 53],
  ["LCM(2^53,3,0)", "#NUM!"],
  ["LCM(3,3002399751580330+1)", "#NUM!"], // one more than 2^53, which a double rounds away
  ["FACT(0)", 1],
  ["FACT(5.9)", 120],
  ["FACT(170)", 7.257415615307994e306],
  ["FACT(171)", "#NUM!"],
  ["FACT(-0.5)", "#NUM!"],
  ["COMBIN(5,2)", 10],
  ["COMBIN(5,6)", "#NUM!"],
  ["COMBIN(300,299)", 300],
  ["COMBIN(2100,1030)", "#NUM!"],
  ["COMBIN(11,5)", 462],
  ["INT(COMBIN(49,6))", 13_983_816],
  ["CUMIPMT(0.01,24,1000,1.2,1.8,0)", 0],
  ["CUMIPMT(0.01,24,1000,1,25,0)", "#NUM!"],
  ["CUMIPMT(0.01,24,1000,0,1,0)", "#NUM!"],
  ["CUMIPMT(0,24,1000,1,1,0)", "#NUM!"],
  ["CUMPRINC(0.01,24,1000,1,1,2)", "#NUM!"],
  ["CUMPRINC(0.01,24,1000,1,1,FALSE)", "#VALUE!"],
  ["CONCAT(B1:C3)", "a2TRUE"],
  ["CONCAT(1/3,TRUE)", "0.333333333333333TRUE"],
  ["CONCAT(1/0)", "#DIV/0!"],
  ['TEXTJOIN(", ",TRUE,B1:C3)', "a, 2, TRUE"],
  ['TEXTJOIN(", ",FALSE,B1:C2)', "a, 2, , "],
  ['TEXTJOIN(D1:D2,TRUE,"a","","b","c")', "a-b+c"], // an ignored text takes no delimiter
  ['TEXTJOIN(",","yes","a","")', "a,"],
  ['TEXTJOIN(",","true","a","")', "a"],
  ['TEXTJOIN(",",TRUE)', "#VALUE!"],
  ["LEN(CONCAT(A1))", 32_767],
  ['CONCAT(A1,"x",1/0)', "#CALC!"],
  ['CONCATENATE(A1,"x")', "#VALUE!"],
  ['TEXTJOIN("-",TRUE,"x",A1)', "#CALC!"],
])("%s is %j", (formula, expected) => {
  expect(calculated(`=${formula}`, { Sheet1: cells })).toBe(expected);
});

// Worked out with fifty digits from the balance after each payment.
test.each<[formula: string, expected: number]>([
  ["CUMIPMT(0.01,24,1000,1,12,0)", -94.69724349794758],
  ["CUMPRINC(0.01,24,1000,1,12,0)", -470.1844231812289],
  ["CUMIPMT(0.01,24,1000,1,12,1)", -83.85865692866098],
  ["CUMPRINC(0.01,24,1000,1,12,1)", -475.43012196161277],
  ["CUMIPMT(0.0025,360,200000,1,360,0)", -103554.90428520432],
  ["CUMPRINC(0.0025,360,200000,1,360,0)", -200000.0],
  ["CUMIPMT(0.0025,360,200000,121,132,1)", -4472.952788561847],
  ["CUMPRINC(0.0025,360,200000,121,132,1)", -5620.310861819011],
  ["CUMIPMT(0.000000001,360,200000,1,360,0)", -0.03610000215998333],
  ["CUMPRINC(0.000000001,360,200000,1,360,0)", -200000.0],
  ["CUMIPMT(1.5,2000,1000,1990,2000,0)", -15500.04194304],
  ["CUMPRINC(1.5,2000,1000,1990,2000,0)", -999.95805696],
])("%s is %d", (formula, expected) => {
  const value = calculated(`=${formula}`) as number;
  expect(Math.abs(value / expected - 1)).toBeLessThan(1e-13);
});

test.each([
  ["GCD(12,18)", 2 * 3 + 1 + 3], // 0 and 12 take one step, 12 and 18 three
  ["FACT(5)", 1 * 2 + 4],
  ["COMBIN(5,3)", 2 * 2 + 2],
  ['TEXTJOIN("",TRUE,"a","")', 4 * 2 - 1 + 2],
  ["CUMIPMT(0.01,24,1000,1,12,0)", 6 * 2 + 12 * 8],
])("%s costs %d beside its call", (formula, work) => {
  const { sheets } = smallWorkbook({ Sheet1: {} });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  engine.evaluate(`=${formula}`, "B1");
  const call = 2 + formula.split(",").length;
  expect(engine.calculationBudget.work).toBe(call + work);
});
