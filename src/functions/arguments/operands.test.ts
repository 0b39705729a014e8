import { expect, test } from "vitest";
import { smallWorkbook } from "../../calculation/testing/small-workbook";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { calculatedTree } from "../../formula/formula-tree";
import type { Argument } from "../../formula/types";
import { worksheetDateFunction } from "../dates/date-functions";
import { worksheetOperandItems, worksheetScalarValue } from "./operands";

const { sheets } = smallWorkbook({ Sheet1: { B1: 4, C1: 4, C2: "=NA()" } });
const namedRanges = [{ name: "Five", sheet: "Sheet1", formula: "=5" }];
const engine = createWorksheetEngine({ sheets, namedRanges }, "Sheet1");

function argument(text: string): Argument {
  const call = calculatedTree(`F(${text},)`);
  return call.kind === "call" ? call.args[0]! : call;
}

/** "=" before what counts as read from cells, "_" for a blank cell. */
function items(text: string) {
  return worksheetOperandItems(engine, argument(text))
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
  ["INDEX(A1:B1,5)", "#REF!"],
  [`${"(".repeat(64)}A1${")".repeat(64)}`, "=_"],
  [`${"(".repeat(65)}A1${")".repeat(65)}`, "#NUM!"],
])("the argument %s has the items %s", (text, expected) => {
  expect(items(text)).toBe(expected);
});

test("only one value is a scalar, and a blank cell is 0", () => {
  expect(worksheetScalarValue(engine, argument("A1"))).toBe(0);
  expect(() => worksheetScalarValue(engine, argument("A1:B1"))).toThrow("#VALUE!");
  expect(() => worksheetScalarValue(engine, argument("1/0"))).toThrow("#DIV/0!");
});

test("dates are read from cells, numbers and ISO texts", () => {
  const calculate = (name: string, ...args: string[]) =>
    worksheetDateFunction.get(name)!.call(engine, args.map(argument));
  expect(calculate("YEAR", '"2024-05-06"')).toBe(2024);
  expect(calculate("YEAR", "A1")).toBe(1900);
  expect(() => calculate("YEAR", '"x"')).toThrow("#VALUE!");
  expect(() => calculate("TODAY", "5")).toThrow("#VALUE!");
});
