import { expect, test } from "vitest";
import type { FormulaValue } from "../formula/types";
import { failWith } from "../formula/values/worksheet-errors";
import { type ExpressionContext, zezavavExpression } from "./expression";
import { worksheetNumberLiteral } from "./number-literal";

const cells = new Map<string, FormulaValue>([
  ["A1", ""],
  ["B1", 5],
]);

// Shows what was asked, and knows a blank cell and a five.
const context: ExpressionContext = {
  cell: (address, sheet) => cells.get(address) ?? [sheet, address].join("|"),
  range: (first, last, sheet) => (first === last ? [5] : [sheet ?? "", first, last].join("|")),
  call: (name, args) => `${name}<${args}>`,
  named: (name, sheet) => [sheet, name].join("|"),
  structured: ({ name, first }) => `${name}|${first}`,
  comparisonOperand: (source, value) => ({ value, blank: source.trim() === "A1" }),
};

function outcome(text: string, asked = context) {
  try {
    return zezavavExpression(text, asked);
  } catch (failure) {
    return (failure as Error).message;
  }
}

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
  ['"x"*1>0', false],
  ["1/0", "#DIV/0!"],
  ['1/""', "#DIV/0!"],
  ["1e400", "#NUM!"],
  ["1e400>0", true],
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
  ["#N/A", "#N/A"],
  ["'Q1 Sales'!#DIV/0!", "#DIV/0!"],
  ["#CALC!", "Expected a value"],
  ["$a$07", "|A7"],
  ["C2 : A1", "|C2|A1"],
  ["'Bob''s'!c3", "Bob's|C3"],
  ["Sales!C1:Sales!C2", "#REF!"],
  ["Sales!C1:C2", "Sales|C1|C2"],
  ["Sales!XFE1", "Sales|XFE1"],
  ["xfe1", "|xfe1"],
  ["Größe", "|Größe"],
  ["$AB", "#REF!"],
  ["C1:XFE1", "#REF!"],
  ["Sales[Jan]", "Sales|Jan"],
  ["sum (A1:A3)", "SUM<A1:A3>"],
  ['T(")")', 'T<")">'],
  ["T(Sales[it's (so])", "T<Sales[it's (so]>"],
  ["log10(5)", "LOG10<5>"],
  ["true", true],
  ["1 2", "Unexpected formula text"],
  ["1)", "Unexpected formula text"],
  ["(1", "Missing parenthesis"],
  ["(1,2)", "Missing parenthesis"],
  ['"a', "Unclosed string"],
  ["T(1", "Unclosed function"],
  ["", "Expected a value"],
  ["2*", "Expected a value"],
  ["!A1", "Expected a value"],
  ["1/0+", "#DIV/0!"], // what fails first decides
  [`${" ".repeat(16_384)}1`, "Formula is too long"],
  [`${"(".repeat(8_000)}1${")".repeat(8_000)}`, 1],
  [`${"-".repeat(16_000)}1`, 1],
])("%s is %j", (text, expected) => {
  expect(outcome(text)).toBe(expected);
});

test("the right side of & is the first to fail", () => {
  const list = {
    ...context,
    range: (first: string) => failWith(first === "C1" ? "#N/A" : "#REF!"),
  };
  expect(outcome("C1:C2&D1:D2", list)).toBe("#N/A"); // reading comes before joining
  expect(outcome("1e999&B1:B1", { ...context, range: () => [1, 2] })).toBe("#ERROR!");
});

test("a name or table that nobody resolves is unknown", () => {
  const { cell, range, call } = context;
  expect(outcome("Rate", { cell, range, call })).toBe("#NAME?");
  expect(outcome("Sales[Jan]", { cell, range, call })).toBe("#NAME?");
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
