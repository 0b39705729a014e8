/*
 * Checks the conversion between thousandths of a percent and percent text, in both directions
 * where the text is the shortest form, and the refusal of values that cannot be converted exactly.
 */
import { expect, test } from "vitest";
import { drawingPercentage } from "./drawing-percentage";

const convert = (value: string, toStrict: boolean, element = "lumMod", attribute = "val") =>
  drawingPercentage({ element, attribute, value }, toStrict);

test.each([
  ["50000", "50%"],
  ["12500", "12.5%"],
  ["-1", "-0.001%"],
  ["0", "0%"],
  ["2147483647", "2147483.647%"],
])("%s thousandths are %s", (thousandths, percent) => {
  expect(convert(thousandths, true)).toBe(percent);
  expect(convert(percent, false)).toBe(thousandths);
});

test.each([
  [".5%", "500"],
  ["-0%", "0"],
  ["1.5000%", "1500"],
])("%s is read as %s", (percent, thousandths) => {
  expect(convert(percent, false)).toBe(thousandths);
});

// The first value is 2147483648 thousandths, one more than a signed 32-bit number holds. The
// second would need a fourth decimal.
test.each([
  ["2147483.648%", "overflow."],
  ["0.0001%", "precision is not supported"],
  [".%", "Invalid Strict DrawingML percentage."],
])("%s is refused", (value, sentence) => {
  expect(() => convert(value, false)).toThrow(sentence);
});

// The zeros here do not end the text, so a pattern that tried again from each zero would take
// quadratic time.
test("a million decimals are refused as quickly as four", () => {
  expect(() => convert(`0.${"0".repeat(1_000_000)}1%`, false)).toThrow("precision");
});

test("other attributes are no percentages", () => {
  expect(() => convert("50%", false, "ln", "w")).toThrow("is not supported for conversion");
});
