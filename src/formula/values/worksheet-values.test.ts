import { expect, test } from "vitest";
import {
  plainNumber,
  worksheetCoerceNumber,
  worksheetNumberText,
  worksheetText,
} from "./worksheet-values";

test.each([
  [" $1,234.50 ", 1234.5],
  ["-$5", -5],
  ["$-5", -5],
  ["$ 5", 5],
  ["12%", 0.12],
  ["1.", 1],
  ["1E3", 1000],
  [true, 1],
])("the number argument %j is %d", (value, number) => {
  expect(worksheetCoerceNumber(value)).toBe(number);
});

test.each(["1,23", "(5)", "0x10", "1e400", "%", "5%%", "", " ", Infinity])(
  "%j is no number argument",
  (value) => {
    expect(() => worksheetCoerceNumber(value)).toThrow("#VALUE!");
  },
);

test.each([
  ["", 0],
  [" 0x10\n", 16],
  ["1,000", NaN],
  [[true], 1], // a range of one cell is that cell
])("operators read %j as %d", (value, number) => {
  expect(plainNumber(value)).toBe(number);
});

test.each([
  [0.1 + 0.2, "0.3"],
  [-0, "0"],
  [1e19, "10000000000000000000"],
  [1e20, "1E+20"],
  [1e-18, "0.000000000000000001"],
  [1.5e-19, "1.5E-19"],
  [2 ** 60, "1152921504606850000"],
  [-1234.5, "-1234.5"],
  [1e100, "1E+100"],
  [1 / 3, "0.333333333333333"],
  [123456789012345.5, "123456789012346"], // a tie goes away from zero
])("%d is shown as %s", (number, text) => {
  expect(worksheetNumberText(number)).toBe(text);
});

test("texts have a longest length", () => {
  expect(worksheetText(true)).toBe("TRUE");
  expect(worksheetText(undefined)).toBe("");
  expect(worksheetText("x".repeat(32_767))).toHaveLength(32_767);
  expect(() => worksheetText("x".repeat(32_768))).toThrow("#VALUE!");
  expect(() => worksheetText(NaN)).toThrow("#NUM!");
});
