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

test("every character costs as much as the pattern is long", () => {
  const budget = new CalculationBudget();
  worksheetWildcard("x*", budget)("abc");
  expect(budget.work).toBe(12);

  const small = new CalculationBudget({ work: 10 });
  expect(() => worksheetWildcard("x*", small)("abc")).toThrow("local calculation limit");
  expect(small.work).toBe(9);
});
