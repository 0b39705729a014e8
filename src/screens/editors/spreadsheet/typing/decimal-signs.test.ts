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

test.each([
  ["=SUM(A2*1,19)", "1,19"],
  ["=SUM(A3,A2*0,5)", "0,5"],
  ["=ROUND(A2/0,07", "0,07"], // as far as it is typed
  ["=PMT(0,05/12,12,A2)", "0,05"],
])("who writes decimal commas reads that %s takes %s for two numbers", (formula, number) => {
  expect(misreadDecimal(formula, german)).toBe(
    `This formula takes ${number} for two numbers. Write ${number.replace(",", ".")}.`,
  );
  expect(misreadDecimal(formula, spellingIn("en-US"))).toBe("");
});

test.each([
  "=MAX(1,2)",
  "=MAX(0,10*A1)",
  "=ROUND(A1*1,2)",
  "=IFERROR(A1*1,10)",
  "=MOD(A1*1,24)",
  "=MAX(A1-10,0)",
  "=ROUND(A1*1.5,2)",
  "=SUM(A1*10,5*B1)",
  "=SUM(A1*2,B1*3,10)",
  '=IF(A1="*1,5",1,0)',
])("%s is meant", (formula) => expect(misreadDecimal(formula, german)).toBe(""));
