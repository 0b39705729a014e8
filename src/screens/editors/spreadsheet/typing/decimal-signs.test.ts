import { expect, test } from "vitest";
import { spellingIn } from "../../../../workbook/formats/local-spelling";
import { decimalKeyText, misreadDecimal } from "./decimal-signs";

const german = spellingIn("de-DE");

test.each([
  [".", "12", ","],
  [",", "=A1*1", "."],
  ["Delete", "12", "Delete"],
])(
  "the decimal key of a German number pad with “%s” types behind “%s” “%s”",
  (key, text, typed) => {
    expect(decimalKeyText({ code: "NumpadDecimal", key }, text, german)).toBe(typed);
  },
);

test("says that a function takes a German decimal for two numbers", () => {
  expect(misreadDecimal("=SUM(A2*1,19)", german)).toBe(
    "This formula takes 1,19 for two numbers. Write 1.19.",
  );
  expect(misreadDecimal("=SUM(A2*1,19)", spellingIn("en-US"))).toBe("");
});

test.each([
  "=MAX(1,2)",
  "=ROUND(A1/3,2)",
  "=MAX(A1-10,0)",
  "=ROUND(A1*1.5,2)",
  '=IF(A1="*1,5",1,0)',
])("%s is meant", (formula) => expect(misreadDecimal(formula, german)).toBe(""));
