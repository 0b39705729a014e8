import { expect, test } from "vitest";
import { calculated } from "../../calculation/testing/small-workbook";

const e2 = Math.E ** 2;

test.each([
  ["EXP(1)", Math.E],
  ['EXP("2")', e2],
  ['EXP("a")', "#VALUE!"],
  ["EXP(1000)", "#NUM!"],
  ["LN(EXP(3))", 3],
  ["LN(0)", "#NUM!"],
  ["LOG(100)", 2],
  ["LOG(1000)-3", 0], // exactly, unlike a quotient of logarithms
  ["LOG(2^29,2)-29", 0],
  ["LOG(8,1)", "#NUM!"],
  ["LOG(8,2,3)", "#VALUE!"],
  ["LOG10(-1)", "#NUM!"],
  ["SIN(PI()/2)", 1],
  ["PI(1)", "#VALUE!"],
  ["RADIANS(180)-PI()", 0],
  ["DEGREES(PI())-180", 0],
])("%s is %j", (formula, expected) => {
  const value = calculated(`=${formula}`);
  if (typeof expected === "number" && expected % 1) expect(value).toBeCloseTo(expected, 12);
  else expect(value).toBe(expected);
});
