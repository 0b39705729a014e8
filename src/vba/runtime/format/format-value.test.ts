/*
 * Checks Format and the displays behind FormatNumber, FormatCurrency, FormatPercent and
 * FormatDateTime against the exact text they give. Most cases are rows of a value, a mask or
 * options, and the expected text, so a new rule usually needs just a new row. The locale is passed
 * explicitly throughout, which keeps the results independent of the language of the machine.
 * Refusals are compared by their message.
 */
import { expect, test } from "vitest";
import { coerceNumeric } from "../values/conversions";
import { VBA_NULL, type VbaValue } from "../values/vba-value";
import { displayVbaDateTime, displayVbaNumber } from "./display-formats";
import { formatVba } from "./format-value";

/**
 * Day 36527 plus 54245 seconds of 86400, which is 15:04:05. An hour past noon shows whether a mask
 * counts to 12 or to 24.
 */
const moment = coerceNumeric("date", 36527 + (15 * 3600 + 4 * 60 + 5) / 86400); // 2 January 2000

/**
 * Turns a thrown error into its message, so that refused masks fit into the same table as
 * formatted values.
 */
function formatted(value: VbaValue, mask?: string): string {
  try {
    return formatVba(value, mask, undefined, undefined, "en-US");
  } catch (error) {
    return (error as Error).message;
  }
}

// Several neighbours differ in one detail that matters. Two commas at the end of the whole digits
// divide by a million, but behind the decimals they don't. Under 00-00 surplus digits go to the
// first place, giving 1234-56. 9.999 rounds to 10.00 and so moves the exponent to 1.00E+01. The
// mask @@@ lets a longer text through, while !@@@ keeps its last three characters.
test.each<[VbaValue, string, string]>([
  [1234.567, "Fixed", "1234.57"],
  [1234.567, "Standard", "1,234.57"],
  [-1234.567, "Currency", "($1,234.57)"],
  [0.12345, "Percent", "12.35%"],
  [-0.001, "Fixed", "0.00"], // what shows as zero has no sign
  [1234.5, "Scientific", "1.23E+03"],
  [0.000012, "General Number", "0.000012"],
  [1e20, "General Number", "1E+20"],
  [5, "Yes/No", "Yes"],
  ["false", "True/False", "False"],
  ["text", "Fixed", "text"],
  [1234.567, "#,##0.00", "1,234.57"],
  [1234.5, "#,##0.0#", "1,234.5"],
  [2.5, "0", "3"], // halves go up
  [2.675, "0.00", "2.68"], // from the digits that are shown
  [0.5, "#.##", ".5"],
  [5, "#.##", "5."],
  [0, "#", ""],
  [5, "000", "005"],
  [0.125, "0%", "13%"],
  [1234567, "#,##0,,", "1"],
  [1234567, "0.00,,", "1234567.00"],
  [1234567, "0,.00", "1234.57"],
  [0.00012345, "0.00E+00", "1.23E-04"],
  [9.999, "0.00E+00", "1.00E+01"],
  [12345, "0.0E-0", "1.2E4"],
  [-5, "$#,##0.00", "-$5.00"],
  [5551234567, "(###) ###-####", "(555) 123-4567"],
  [1234567, "(###) ###-####", "() 123-4567"],
  [123456, "00-00", "1234-56"],
  [5, "00-00", "00-05"],
  [0.5, ".00", ".50"],
  [5, "0.#0", "5.00"],
  [-5, "0;(0);zero", "(5)"],
  [0, "0;(0);zero", "zero"],
  [-0.4, "0;(0);zero", "zero"], // a value that rounds to zero changes its section
  [5, "0.0.0", "Multiple numeric VBA Format decimal points are not implemented yet."],
  [
    5,
    "[Red]0",
    "Unescaped numeric VBA Format brackets are not implemented; quote or escape literal brackets.",
  ],
  [5, "0;0;0;0;0", "VBA Format masks support up to four sections."],
  [5, '0" pcs"', "5 pcs"],
  ["hello", ">&", "HELLO"],
  ["hello", ">", "HELLO"],
  ["ab", "@@@@", "  ab"],
  ["ab", "!@@@@", "ab  "],
  ["ab", "&&&&", "ab"],
  ["abcdef", "@@@", "abcdef"],
  ["abcdef", "!@@@", "def"],
  [moment, "dddd, mmmm d, yyyy", "Sunday, January 2, 2000"],
  [moment, "hh:mm", "15:04"], // m behind the hour means minutes
  [moment, "mm/dd/yy", "01/02/00"],
  [moment, "h:nn am/pm", "3:04 pm"],
  [moment, "c", "1/2/2000 3:04:05 PM"],
  [moment, "Medium Date", "02-Jan-00"],
  [moment, "q ww y", "1 2 2"],
  ["no date", "dd/mm", "no date"],
  [VBA_NULL, "0", ""],
  [VBA_NULL, '@;"none"', "none"],
])("%o under %s is %j", (value, mask, expected) => {
  expect(formatted(value, mask)).toBe(expected);
});

test("only the conventions of one country are known", () => {
  // The locale is checked before anything else, so value and mask play no part in this refusal.
  expect(() => formatVba(1, "0", undefined, undefined, "de-DE")).toThrow("regional profile");
  // An extension behind en-US is accepted, because only the start of the tag is compared.
  expect(formatVba(1, "0", undefined, undefined, "en-US-u-nu-latn")).toBe("1");
});

// Options come in the order places, leading digit, parentheses, grouping, where -1 is yes and 0 is
// no. What is left out takes its default, which for parentheses is yes with formatcurrency alone.
test.each<[Parameters<typeof displayVbaNumber>[0], VbaValue, VbaValue[], string]>([
  ["formatnumber", 1234.5, [], "1,234.50"],
  ["formatnumber", 0.5, [2, 0], ".50"],
  ["formatnumber", -0.001, [], "-0.00"], // the sign is decided before rounding
  ["formatnumber", -5, [2, -1, -1], "(5.00)"],
  ["formatcurrency", -5, [2, -1, 0], "-$5.00"],
  ["formatpercent", 1, [0], "100%"],
])("%s of %s with %j is %s", (name, value, options, expected) => {
  // The cast is for the type checker alone; the options arrive as they stand in the row.
  expect(displayVbaNumber(name, value, options as [], "en-US")).toBe(expected);
});

test("FormatDateTime has five forms", () => {
  expect([0, 1, 2, 3, 4].map((named) => displayVbaDateTime(moment, named, "en-US"))).toEqual([
    "1/2/2000 3:04:05 PM",
    "Sunday, January 2, 2000",
    "1/2/2000",
    "3:04:05 PM",
    "15:04",
  ]);
});
