import { expect, test } from "vitest";
import { CalculationBudget } from "../../formula/calculation-budget";
import type { FormulaValue, FunctionEngine, OperandResult, ScalarValue } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { worksheetDateFunction } from "../dates/date-functions";
import { worksheetOperandRows, worksheetScalarValue } from "./operands";

const cell = (value: ScalarValue, blank = false): OperandResult => ({
  value,
  blank,
  reference: true,
});
const failed: OperandResult = { error: "#N/A", blank: false, reference: true };

const areas = new Map([
  ["A1", [cell("", true)]],
  ["B1", [cell(4)]],
  ["A1:B1", [cell("", true), cell(4)]],
  ["C1:C2", [cell(4), failed]],
]);

// What the calculation would answer to the texts that are handed to it.
const values = new Map<string, FormulaValue>([
  ["5", 5],
  ["2", 2],
  ["2.9", 2.9],
  ['"x"', "x"],
  ["IF((A1=0),1,0)", 1],
  ["IF(FALSE,1,0)", 0],
  ["Five", 5],
  ['"2024-05-06"', "2024-05-06"],
]);

const engine = {
  date1904: false,
  calculationBudget: new CalculationBudget(),
  asList: (calculate: () => unknown) => calculate(),
  evalArg: (text: string) => values.get(text) ?? failWith("#DIV/0!"),
  referenceData(text: string) {
    const results = areas.get(text) ?? failWith("#NAME?");
    return { start: { row: 0, col: 0 }, end: { row: 0, col: results.length - 1 }, results };
  },
} as unknown as FunctionEngine;

/** "=" before what counts as read from cells, "_" for a blank cell. */
function items(text: string) {
  return worksheetOperandRows(engine, text)
    .map((it) => (it.reference ? "=" : "") + (it.blank ? "_" : "") + (it.error ?? String(it.value)))
    .join(" ");
}

test.each([
  ["", "0"],
  ["5", "5"],
  ["A1:B1", "=_ =4"],
  ["(A1:B1)", "=_ =4"],
  ["+A1:B1", "0 4"], // a plus makes cells plain values
  ["Five", "5"],
  ["1/0", "#DIV/0!"],
  ["IF(A1=0,A1:B1)", "=_ =4"],
  ["IF(FALSE,5)", "false"],
  ["IF(FALSE,5,)", "0"],
  ["IF(FALSE)", "#VALUE!"],
  ["CHOOSE(2.9,A1,B1)", "=4"],
  ['CHOOSE("x",A1)', "#VALUE!"],
  ["IFERROR(A1:B1,5)", "_0 =4"],
  ["IFERROR(C1:C2,5)", "=4 =5"],
  ["IFNA(1/0,5)", "#DIV/0!"],
  ["INDEX(A1:B1,2)", "=4"],
  ["INDEX(A1:B1,5)", "#DIV/0!"], // what the engine's own INDEX answers
  [`${"(".repeat(64)}A1${")".repeat(64)}`, "=_"],
  [`${"(".repeat(65)}A1${")".repeat(65)}`, "#NUM!"],
])("the argument %s has the items %s", (text, expected) => {
  expect(items(text)).toBe(expected);
});

test("only one value is a scalar, and a blank cell is 0", () => {
  expect(worksheetScalarValue(engine, "A1")).toBe(0);
  expect(() => worksheetScalarValue(engine, "A1:B1")).toThrow("#ERROR!");
  expect(() => worksheetScalarValue(engine, "1/0")).toThrow("#DIV/0!");
  expect(() => items("1+")).toThrow("Unsupported formula syntax");
});

test("dates are read from cells, numbers and ISO texts", () => {
  const calculate = (name: string, ...args: string[]) => worksheetDateFunction(engine, name, args);
  expect(calculate("YEAR", '"2024-05-06"')).toEqual({ handled: true, value: 2024 });
  expect(calculate("YEAR", "A1")).toEqual({ handled: true, value: 1900 });
  expect(() => calculate("YEAR", '"x"')).toThrow("#VALUE!");
  expect(() => calculate("TODAY", "5")).toThrow("#VALUE!");
  expect(calculate("SUM", "5")).toEqual({ handled: false });
});
