import { expect, test } from "vitest";
import { CalculationBudget } from "../../formula/calculation-budget";
import { worksheetWildcard } from "./wildcards";

test.each([
  ["", [""], ["a"]],
  ["**", ["", "abc"], []],
  ["b", ["B"], ["abc", ""]],
  ["a*b*c", ["aXbYc", "abc", "abcbc"], ["abcb", "ab"]],
  ["*ab", ["aab", "abab"], ["aba"]],
  ["?", ["x", "😀"], ["", "xy"]],
  ["?*?", ["xy", "xyz"], ["x"]],
  ["~*~?~~~a", ["*?~A"], ["x?~a"]],
  ["a~", ["a~"], ["a"]],
  ["*~**", ["*", "a*b"], ["ab"]],
  ["Straß*", ["straße"], ["STRASSE"]],
  ["ΔΗΜΟΣ*", ["δημοσιο"], []],
  ["1*", [15, "1x"], [51]],
  ["TR?E", [true], [false]],
  [1e21, ["1e+21", 1e21], ["1E21"]],
])("%s matches %j and not %j", (pattern, matching, others) => {
  const matches = worksheetWildcard(pattern);
  expect(matching.filter(matches)).toEqual(matching);
  expect(others.filter(matches)).toEqual([]);
});

test("long texts and long patterns cost as much as both take", () => {
  const budget = new CalculationBudget({ work: 50 });
  worksheetWildcard("?x*", budget)("a".repeat(639));
  expect(budget.work).toBe(40);
  const long = worksheetWildcard("?".repeat(99), budget);
  expect(() => long("a".repeat(639))).toThrow("local calculation limit");
});
