import { expect, test } from "vitest";
import { calculated, smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import type { FormulaValue } from "../../formula/types";
import { amount, referenceLoans } from "./testing/loans";

const cells = {
  A1: -1000,
  A2: 300,
  A3: "text",
  A4: 400,
  A5: true,
  A7: 500,
  B1: "0.1",
  B2: "10%",
  C1: -100,
  C2: "=1/0",
  D1: 100,
  D2: 200,
  E1: -100,
  E2: 50,
  E3: 60,
};

test.each<[string, FormulaValue]>([
  ["PMT(0.1,10,1000)", -162.7453949],
  ["PMT(0.1,10,1000,,0.5)", -147.950359], // any type but 0 is 1
  ["PMT(0,10,1000)", -100],
  ["PMT(0.1,10,0)", 0],
  ["PMT(0.1,0,1000)", "#NUM!"],
  ["PMT(-1,10,1000)", "#NUM!"],
  ["PMT(0.1,10)", "#VALUE!"],
  ["PMT(A1:A2,10,1000)", "#VALUE!"],
  ["PMT(B1,10,1000)", -162.7453949],
  ["PMT(B2,10,1000)", "#VALUE!"],
  ['PMT("1e400",10,1000)', "#VALUE!"],
  ["PMT(1/0,10,1000)", "#DIV/0!"],
  ["FV(0.05,10,-100)", 1257.789254],
  ["PV(0.08,5,-100)", 399.2710037],
  ["PV(-1,10,100)", "#DIV/0!"],
  ["NPER(0.1,-200,1000)", 7.272540897],
  ["NPER(0.1,-100,1000)", "#NUM!"], // the payments only cover the interest
  ["NPER(0,0,1000)", "#DIV/0!"],
  ["NPER(0,-100,1000)", 10],
  ["IPMT(0.1,1,3,1000)", -100],
  ["IPMT(0.1,3.5,3,1000)", -18.71338179],
  ["IPMT(0.1,0.5,3,1000)", "#NUM!"],
  ["IPMT(0,2,3,1000)", 0],
  ["IPMT(0.1,1,3,1000,0,1)", 0],
  ["RATE(10,-100,800)", 0.04277497804],
  ["RATE(10,-100,800,,,)", 0.04277497804],
  ["RATE(10,-100,1000)", 0],
  ["RATE(12,-100,200)", 0.496021531968],
  ["RATE(13,-100,300,0,1)", 0.496021531968], // the first payment is made at once
  ["RATE(10,0,-1000,2000)", 0.07177346254],
  ["RATE(10,0,1000,2000)", "#NUM!"],
  ["RATE(10,100,1000)", "#NUM!"],
  ["RATE(0,-100,1000)", "#NUM!"],
  ["RATE(10,-100,800,0,0,-1)", "#VALUE!"],
  ["NPV(0.1,100,100)", 173.553719],
  ['NPV(0.1,"5")', 4.545454545],
  ["NPV(0.1,TRUE)", 0.9090909091],
  ["NPV(0.1,A3,A5,A6)", 0],
  ['NPV(0.1,"x")', "#VALUE!"],
  ["NPV(-1,5)", "#DIV/0!"],
  ["NPV(-1,A6)", 0],
  ["IRR(A1:A7)", 0.08896339469],
  ["IRR(D1:D2)", "#NUM!"],
  ["IRR(C1:C2)", "#VALUE!"],
  ["IRR(A1:A7,-1)", "#VALUE!"],
  ["MIRR(E1:E3,0.1,0.1)", 0.07238052948],
  ["MIRR(D1:D2,0.1,0.1)", "#DIV/0!"],
  ["MIRR(E1,0.1,0.1)", "#DIV/0!"],
  ["SLN(10000,1000,0)", "#DIV/0!"],
  ["SYD(10000,1000,5,1)", 3000],
  ["SYD(10000,-1,5,1)", "#NUM!"],
  ["DDB(10000,1000,5,2)", 2400],
  ["DDB(10000,1000,2,1,0.5)", 2500],
  ["DDB(1000,1000,5,1)", 0],
  ["DDB(10000,1000,5,2,)", "#NUM!"], // an empty factor is 0
])("%s is %j", (formula, expected) => {
  const value = calculated(`=${formula}`, { Sheet1: cells });
  if (typeof expected === "number") expect(value).toBeCloseTo(expected, 6);
  else expect(value).toBe(expected);
});

test.each(referenceLoans)("a loan of $periods months at $rate", (loan) => {
  const { rate, periods, payment, paymentInAdvance, interest } = loan;
  const sheet = Object.fromEntries(
    Array.from({ length: periods }, (_, month) => [`A${month + 2}`, payment]),
  );
  const share = (formula: string, expected: number) => {
    const value = calculated(`=${formula}`, { Sheet1: { A1: amount, ...sheet } });
    expect((value as number) / expected, formula).toBeCloseTo(1, 9);
  };
  share(`PMT(${rate},${periods},${amount})`, payment);
  share(`PMT(${rate},${periods},${amount},0,1)`, paymentInAdvance);
  share(`IPMT(${rate},${(periods * 2) / 3},${periods},${amount})`, interest);
  share(`PPMT(${rate},${(periods * 2) / 3},${periods},${amount})`, payment - interest);
  share(`PV(${rate},${periods},${payment})`, amount);
  share(`NPER(${rate},${payment},${amount})`, periods);
  share(`RATE(${periods},${payment},${amount})`, rate);
  share(`RATE(${periods},${payment * 100_000},${amount * 100_000})`, rate);
  share(`IRR(A1:A${periods + 1})`, rate);
});

test("charges for every amount and step", () => {
  const { sheets } = smallWorkbook({ Sheet1: { A1: -100, A2: 110 } });
  const engine = createWorksheetEngine({ sheets }, "Sheet1");
  expect(engine.evaluate("=IRR(A1:A2)", "B1")).toBeCloseTo(0.1, 10);
  // The expression 1, the call 2, the argument 1, its cells 2, their
  // amounts 2, and 1 + 2 for the only step: the guess of 10 % is right.
  expect(engine.calculationBudget.work).toBe(11);
});
