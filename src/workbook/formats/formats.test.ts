import { expect, test } from "vitest";
import { formatCellValue } from "./format-cell-value";
import { formatExcelCode } from "./format-excel-code";
import {
  formatFromCode,
  isDateNumberFormat,
  numberFormatCode,
  validateNumberFormat,
} from "./number-format";
import { createNumberFormatRegistry } from "./number-format-registry";
import { validateNumberFormatCode } from "./validate-number-format-code";

test.each([
  ["0", -0.4, "0"], // shows as zero, so without a sign
  ["0", -0.6, "-1"],
  ["0.00", 1.005, "1.01"],
  ['0.00"kg"', 1234.567, "1234.57kg"],
  ['0.00"kg"', -1234.567, "-1234.57kg"],
  ['0"$&$1"', 5, "5$&$1"], // literals may hold replacement patterns
  ["0\uE000", 5, "5\uE000"], // the code's own private character stays
  ["0.00;[Red]-0.00", -2, "-2.00"],
  ["[h]", -1.5, "-36"],
  ["[h]:mm:ss", -1.5, "########"],
  ["m/d/yy", -1, "########"],
  ["m/d/yy", 60, "2/29/00"], // the day that never was
  ["# ?/8", -0.5, "- 4/8"],
  ["# ??/16", 0.5, "8/16"],
  ['0.00"x"E+00', 1234.567, "1.23xE+03"],
  ['0.00"x"E+00', -0.000123, "-1.23xE-04"],
  ['0.00"x"E+00', 0, "0.00xE+00"],
  ['0.00"x"E-00', 1234.567, "1.23xE03"],
  ['0"x"E+0', 9.5, "1xE+1"], // rounding carries into the exponent
  ['0.00"x"E+00', 9.995, "1.00xE+01"],
  ['0.0#"x"E+0', 1, "1.0xE+0"],
  ['0.##"x"E+00', 1, "1.xE+00"],
  ['"x"0.00E+00', 1234.567, "x1.23E+03"],
  ["General", -1.5, "-1.5"],
  ["#,##0.00 [$€-407]", 1234.5, "1,234.50 €"], // a language has no signs of its own
  ["h:mm a/p", 0.75, "6:00 P"],
  ["h:mm Am/Pm", 0.75, "6:00 PM"],
  ["[$-407]dd/mm/yyyy h:mm A/P", 45366.75, "15.03.2024 6:00 P"], // "/" is the language's sign
  ["[$-41D]yy/mm/dd;@", 45366, "24-03-15"],
  ["[$-405]d/ mmmm yyyy", 45366, "15. března 2024"], // the month after a day
  ["[$-405]mmmm yyyy", 45366, "březen 2024"],
  ["[$-407]# ?/?", 1.5, "1 1/2"],
  ["[$-407]d. mmmm", 45366, "15. März"],
  ["[$-C0A]d mmmm", 45366, "15 marzo"], // Spain's second number
  ["#,##0 ;(#,##0)", -1234, "(1,234)"],
])("%s shows %d as %s", (code, value, text) => {
  expect(formatExcelCode(code, value).trim()).toBe(text);
});

test.each([
  ["yyyy-mm-dd", 0, "1904-01-01"],
  ["yyyy-mm-dd", 43905, "2024-03-16"],
  ["[h]:mm", 1.5, "36:00"], // elapsed time has no calendar
  ["0", 5, "5"],
  ['"past "yyyy;"before";"start "yyyy', 0, "start 1904"], // the section of the value as it is stored
  ['[<1]"first "yyyy;"later "yyyy', 0.5, "first 1904"],
])("in the 1904 system, %s shows %d as %s", (code, value, text) => {
  expect(formatExcelCode(code, value, { date1904: true })).toBe(text);
});

test.each([
  ["", "Use an Excel number format code of 1–256 characters."],
  ["0\t", "Use an Excel number format code of 1–256 characters."],
  ["0".repeat(257), "Use an Excel number format code of 1–256 characters."],
  ["0\\", "A format escape needs a following character."],
  ["0]", "Invalid format brackets."],
  ["[a[b]]", "Invalid format brackets."],
  ["0;0;0;0;0", "Use at most four number format sections."],
  ["[h", "Close the format quotes and brackets."],
  ['0"kg', "Close the format quotes and brackets."],
  ["0.00n", "This number format code is not supported."],
])("the code %j is refused", (code, sentence) => {
  expect(() => validateNumberFormatCode(code)).toThrow(sentence);
});

test("a cell's format is a category or a custom code, never both", () => {
  expect(() => validateNumberFormat({ numberFormat: "number", formatCode: "0" })).toThrow(
    "A custom code requires the Custom number format.",
  );
  expect(() => validateNumberFormat({ numberFormat: "Currency" as "currency" })).toThrow(
    "Invalid Zezavav number format.",
  );
  expect(() => validateNumberFormat({ numberFormat: "constructor" as "text" })).toThrow(
    "Invalid Zezavav number format.",
  );
  expect(() => validateNumberFormat({ numberFormat: "custom" })).toThrow("1–256 characters");
});

test("codes of categories are recognised, all others stay custom", () => {
  expect(formatFromCode("GENERAL")).toEqual({ numberFormat: "general" });
  expect(formatFromCode('"$"#,##0.00_);\\("$"#,##0.00\\)')).toEqual({ numberFormat: "currency" });
  expect(formatFromCode("0.0")).toEqual({ numberFormat: "custom", formatCode: "0.0" });
  const dates = ["date", "time", "datetime"] as const;
  const others = ["general", "number", "currency", "accounting", "scientific", "text"] as const;
  for (const numberFormat of dates) expect(isDateNumberFormat({ numberFormat })).toBe(true);
  for (const numberFormat of others) expect(isDateNumberFormat({ numberFormat })).toBe(false);
  expect(numberFormatCode()).toBe("General");
});

test.each([
  [true, {}, undefined, "TRUE"],
  ["12", { numberFormat: "number" }, "number", "12.00"],
  ["12", { numberFormat: "number" }, "text", "12"],
  ["#DIV/0!", { numberFormat: "number" }, "error", "#DIV/0!"],
  [5, { numberFormat: "custom" }, undefined, "#VALUE!"],
  [0.5, { numberFormat: "currency" }, undefined, "$0.50 "],
  [-0.5, { numberFormat: "custom", formatCode: "[h]:mm:ss" }, undefined, "########"],
] as const)("the value %j, format %j, type %s shows %j", (value, format, type, text) => {
  expect(formatCellValue(value, format, type ? { type } : {})).toBe(text);
});

test("a file numbers each custom code once", () => {
  const registry = createNumberFormatRegistry();
  const custom = (formatCode: string) => ({ numberFormat: "custom" as const, formatCode });
  expect(registry.idFor(custom("0.0"))).toBe(164);
  expect(registry.idFor(custom("0.000"))).toBe(165);
  expect(registry.idFor(custom("0.0"))).toBe(164);
  expect(registry.idFor({ numberFormat: "date" })).toBe(14);
  for (let places = 2; places < 4000; places++) registry.idFor(custom(`0"${places}"`));
  expect(() => registry.idFor(custom("0.0000"))).toThrow(
    "Workbook has too many custom number formats.",
  );
  expect(registry.entries).toHaveLength(4000);
});
