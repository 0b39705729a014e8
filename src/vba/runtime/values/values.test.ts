import { expect, test } from "vitest";
import { coerceNumeric } from "./conversions";
import { dateParts, dateText, parseDateText } from "./dates";
import { vbaCVErr } from "./error-values";
import { recoverableVbaError, VbaError, vbaCompileError, vbaFailure } from "./failures";
import { text, truth } from "./text";
import { VBA_NULL, type VbaValue } from "./vba-value";

test.each([
  [new VbaError(438), 438],
  [vbaFailure("RGB needs three numbers from 0 to 255."), 5],
  [vbaFailure("Character code is outside the supported range."), 1004],
  [vbaFailure("Type mismatch: text is required."), 13],
  [vbaFailure("VBA numeric overflow."), 6],
  [vbaFailure("Object required for ", "limit"), 424], // the name says nothing about a limit
  [vbaFailure("Variable not defined: ", "x"), undefined],
  [vbaCompileError("Invalid use of Me"), undefined],
  [new Error("Worksheet not found."), 1004], // out of the Office objects
  [new Error(""), 5],
  [new TypeError("x is not a function"), undefined], // our own fault is nobody's error 5
  [new RangeError("Invalid array length"), undefined],
])("%s is error %s for a macro", (failure, number) => {
  expect(recoverableVbaError(failure, "Module1")?.number).toBe(number);
});

test.each([
  ["2024-02-29", 45351],
  ["2/29/2024", 45351],
  ["02-29-24", 45351],
  ["Feb 29, 2024", 45351],
  ["29 february 24", 45351],
  ["1/2/30", 10960], // 1930, while 1/2/29 is 2029
  ["10:30 PM", 0.9375],
  ["2024-01-02T12:00:00", 45293.5],
  ["12/29/1899 6:00", -1.25], // the time counts forward, also before the first day
  ["2023-02-29", 13],
  ["2024/02/29", 13],
  ["13:00 PM", 13],
  ["24:00", 13],
  ["10:5", 13],
  ["", 13],
])("the date %s is %s", (written, serial) => {
  const read = () => parseDateText(written).value;
  if (serial === 13) expect(read).toThrow("Type mismatch");
  else expect(read()).toBe(serial);
});

test.each([
  [45351, "2/29/2024"],
  [45351.75, "2/29/2024 6:00:00 PM"],
  [0.5, "12:00:00 PM"],
  [0, "12:00:00 AM"],
  [-657434, "1/1/0100"],
  [45351.99999999999, "2/29/2024 11:59:59 PM"],
])("the date %s is written %s", (serial, written) => {
  expect(dateText(serial)).toBe(written);
});

test("times before the first day are times of day all the same", () => {
  expect(dateParts(-1.25)).toMatchObject({ year: 1899, month: 12, day: 29, hour: 6, weekday: 6 });
});

test.each<[VbaValue, string]>([
  [undefined, ""],
  [true, "True"],
  [0.1, "0.1"],
  [1 / 3, "0.333333333333333"],
  [1e21, "1E+21"],
  [coerceNumeric("double", 1 / 3), "0.333333333333333"],
  [coerceNumeric("date", 45351), "2/29/2024"],
])("the text of %o is %s", (value, written) => {
  expect(text(value)).toBe(written);
});

test("only True, False and numbers are conditions", () => {
  expect(["FALSE", "True", "0", "-0.5", undefined, VBA_NULL].map(truth)).toEqual([
    false,
    true,
    false,
    true,
    false,
    false,
  ]);
  expect(() => truth("yes")).toThrow("Type mismatch");
});

test.each<[VbaValue, unknown]>([
  ["2007", 2007],
  [2006.5, 2006],
  [true, "Invalid procedure call or argument"],
  [65536, "Invalid procedure call or argument"],
  [2147483648, "Overflow"],
])("CVErr(%s) has the code %s", (value, code) => {
  const made = () => vbaCVErr(value).code;
  if (typeof code === "string") expect(made).toThrow(code);
  else expect(made()).toBe(code);
});
