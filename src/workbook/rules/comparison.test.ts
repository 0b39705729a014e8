/*
 * Tests the comparison that rules share and the reading of values as numbers beneath it. Values
 * are compared as numbers when both sides read as such; otherwise equality falls back to text
 * without letter case, and ordering fails.
 */
import { expect, test } from "vitest";
import type { ComparisonOperator } from "../model/data-rules";
import { matchesComparison, numericReading } from "./comparison";

// 0 does not equal the empty text, since that has no number and "0" differs from it as text. In
// the last row 0 lies below 1, but a limit that is no number makes notBetween false.
test.each<[unknown, ComparisonOperator, string[], boolean]>([
  ["12.0", "equal", ["12"], true],
  [" 12 ", "equal", ["12"], true],
  ["ABC", "equal", ["abc"], true],
  ["Abc", "notEqual", ["abc"], false],
  ["", "equal", [""], true],
  [0, "equal", [""], false],
  [true, "equal", ["TRUE"], true],
  [true, "equal", ["1"], false], // a Boolean is not a number here
  [undefined, "blank", [], true],
  [" ", "blank", [], false],
  [false, "notBlank", [], true],
  [12.5, "contains", ["2.5"], true],
  ["ABC", "contains", [""], true],
  ["abc", "contains", ["a*"], false],
  ["Abc", "startsWith", ["ab"], true],
  ["abc", "greaterThan", ["10"], false],
  ["", "lessThan", ["10"], false], // an empty cell is not 0
  [10, "between", ["1", "10"], true],
  [11, "notBetween", ["1", "10"], true],
  ["abc", "notBetween", ["1", "10"], false],
  [0, "notBetween", ["1", "x"], false],
])("%j %s %j is %s", (value, operator, values, expected) => {
  expect(matchesComparison(value, operator, values)).toBe(expected);
});

test.each([
  ["0x10", 16],
  ["   ", 0],
  ["\u00a012", 12],
  [".5", 0.5],
  ["1,000", undefined],
  ["12%", undefined],
  ["Infinity", undefined],
  [false, undefined],
])("%j reads as %s", (value, number) => {
  expect(numericReading(value)).toBe(number);
});
