import { expect, test } from "vitest";
import { messagesOf, shown } from "../../testing/run-macro";

/** The message of an expression, or of what stopped it. */
function result(expression: string, before = ""): string | undefined {
  try {
    return shown(`${before}\nDebug.Print ${expression}`)[0];
  } catch (error) {
    return (error as Error).message.replace(/^VBA line \d+: /, "");
  }
}

test.each([
  ["Null = Null", "Invalid use of Null"], // the answer is Null, which has no text
  ["IsNull(Null + 1)", "True"],
  ['Null & "a"', "a"],
  ["False And Null", "False"],
  ["Empty = 0", "True"],
  ['Empty = ""', "True"],
  ['Empty + "ab"', "ab"],
  ["True = -1", "True"],
  ['"10" < "9"', "True"], // as texts
  ['"10" < 9', "False"], // as numbers
  ['"1" + 2', "3"],
  ['"1" + "2"', "12"],
  ["1 + 2 & 3", "33"],
  ['"abc" = 1', "Type mismatch"],
  ["CVErr(2042) = CVErr(2042)", "True"],
  ["CVErr(2042) = 2042", "Type mismatch"],
  ["-922337203685477.5808@", "-922337203685477.5808"],
  ["922337203685477.5808@", "Overflow"],
  ["1 Is Nothing", "Object required"],
  ["Nothing Is Nothing", "True"],
  ["30000 + 30000", "Overflow"],
  ["2 ^ 3 ^ 2", "512"],
  ["-2 ^ 2", "-4"],
  ["7 \\ 2 * 2", "1"],
])("%s shows %s", (expression, text) => {
  expect(result(expression)).toBe(text);
});

test.each([
  ["Dim v: v = 30000", "v + v", "60000"], // a Variant widens
  ["Dim i As Integer: i = 30000", "i + i", "Overflow"],
  ["Dim d As Date: d = #12/31/2024#", "Year(d) * 100 + Month(d)", "202412"],
  ["Dim v: v = 5", 'v <> ""', "True"], // the usual way down a column of numbers
  ["Dim v: v = 5", 'v = "5"', "True"],
  ['Dim v, w: v = 5: w = "a"', "v < w", "True"], // of two Variants, the text is greater
  ['Dim v, w: v = "a": w = 5', "v < w", "False"],
  ["Dim i As Integer: i = 5", 'i <> ""', "Type mismatch"],
  ["Dim p As Currency: p = 19.99", "p = 19.99", "True"],
  ["Dim n As Long: n = 5", "Len(n)", "4"],
  ["Dim v: v = 5&", "Len(v)", "1"],
])("after %s, %s shows %s", (before, expression, text) => {
  expect(result(expression, before)).toBe(text);
});

test("Option Compare Text makes capital letters small", () => {
  const compare = 'Sub Main()\nDebug.Print "ABC" = "abc", "ABC" < "abc"\nEnd Sub';
  expect(messagesOf(compare)).toEqual(["False True"]);
  expect(messagesOf(`Option Compare Text\n${compare}`)).toEqual(["True False"]);
});
