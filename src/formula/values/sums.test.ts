import { expect, test } from "vitest";
import { smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { sumOf } from "./sums";
import { worksheetNumberText } from "./worksheet-values";

const ledger = {
  A1: 46321.28,
  A2: 43585.19,
  A3: -363.8,
  A4: -89542.67,
  B1: 0.1,
  B2: 0.2,
  B3: -0.3,
};

test.each([
  ["0.1+0.2-0.3", 0],
  ["0.3-0.1-0.2", 0],
  ["A1+A2+A3+A4", 0],
  ['IF(SUM(A1:A4)=0,"balanced","open")', "balanced"],
  ["SUM(1000000,B1,-1000000,-B1)", 0], // the rest is large beside the last number
  ['SUMIF(B1:B3,"<>x")+SUMIFS(B1:B3,B1:B3,"<>x")+SUBTOTAL(9,B1:B3)+SUMPRODUCT(B1:B3)', 0],
  ["AVERAGE(B1:B3)", 0],
  ["SUM(-30132.47,-182382.01,-196702.74,655.22,408562)", 0], // a whole number at the end
  ["SUM(0.1,0.1,0.1,0.1,0.1,0.1,0.1,0.1,0.1,0.1)", 1],
  ["900719925474099-900719925474098", 1], // whole numbers are exact
  ["0.30000000000001-0.3", 0.30000000000001 - 0.3], // 15 digits are meant
  ["0.1+0.2", 0.1 + 0.2],
])("%s is %j", (formula, expected) => {
  const { sheets } = smallWorkbook({ Sheet1: ledger });
  expect(createWorksheetEngine({ sheets }, "Sheet1").evaluate(`=${formula}`, "Z1")).toBe(expected);
});

test("the total of a long list shows no digits but those of its amounts", () => {
  const amounts = Array.from({ length: 141 }, (_, at) => (((at + 1) ** 2 * 25) % 100_003) / 100);
  expect(worksheetNumberText(sumOf(amounts))).toBe("59087.44");
});
