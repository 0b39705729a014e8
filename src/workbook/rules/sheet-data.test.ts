/*
 * Feeds validateSheetData small worksheets with entry checks, conditional formats or a filter, and
 * pins down which of them pass and which sentence the others throw. Many rows spread a valid base
 * rule and change just what they are about, so a failure points at one condition. A row without a
 * sentence must pass, so its validation is called bare; otherwise toThrow looks for the sentence
 * anywhere in the message. Separate tests cover what takes several rules at once: overlap and the
 * limit of 100.
 */
import { expect, test } from "vitest";
import type { WorksheetModel } from "../model/workbook-model";
import { validateSheetData } from "./sheet-data";

/**
 * The cast lets through shapes that the types forbid. The second arrow delays the call, as toThrow
 * needs a function to run; a case that must pass calls the result itself.
 */
const check = (sheet: unknown) => () => validateSheetData(sheet as WorksheetModel);

const list = { ref: "A1", type: "list", allowBlank: true, message: "", items: ["Yes", "No"] };
const whole = (operator: string, ...values: unknown[]) => ({
  ...{ ref: "A1", type: "whole", allowBlank: true, message: "" },
  ...{ operator, values },
});

// The length of a list counts the commas between its items: 126 + 1 + 126 = 253 fits, 126 + 1 +
// 127 = 254 does not.
test.each<[string, object, string | undefined]>([
  ["fixed choices", list, undefined],
  ["253 characters", { ...list, items: ["a".repeat(126), "b".repeat(126)] }, undefined],
  [
    "254 characters",
    { ...list, items: ["a".repeat(126), "b".repeat(127)] },
    "Use a list up to 253",
  ],
  ["an item with a comma", { ...list, items: ["1,5"] }, "Use a list up to 253"],
  ["an empty item", { ...list, items: ["a", ""] }, "Use a list up to 253"],
  ["choices and a source", { ...list, formula: "=A1:A3" }, "Choose either fixed choices"],
  ["a reversed range", { ...list, ref: "B2:A1" }, "Choose a range from its top-left"],
  ["no range", { ...list, ref: 7 }, "Choose a range from its top-left"],
  ["a message of two lines", { ...list, message: "a\nb" }, "Invalid cell validation rule."],
  ["equal limits", whole("between", "5", "5"), undefined],
  ["reversed limits", whole("between", "10", "1"), "Use numeric comparison limits in ascending"],
  ["a fraction", whole("equal", "1.5"), "Use valid numeric validation limits."],
  ["a word", whole("equal", "abc"), "Use valid numeric validation limits."],
  ["a number instead of a text", whole("equal", 5), "Choose a valid comparison and its values."],
  ["one limit too few", whole("between", "1"), "Choose a valid comparison and its values."],
  ["a comparison of texts", whole("contains", "1"), "Choose a numeric validation comparison."],
  ["a negative length", { ...whole("lessThan", "-1"), type: "textLength" }, "Text lengths cannot"],
  [
    "a formula without =",
    { ...list, type: "custom", formula: "A1>0" },
    "Enter a formula beginning",
  ],
])("entry check with %s", (_, rule, sentence) => {
  const validate = check({ validations: [rule] });
  if (sentence) expect(validate).toThrow(sentence);
  else validate();
});

test("entry checks may touch but not overlap", () => {
  const rules = (...refs: string[]) => ({ validations: refs.map((ref) => ({ ...list, ref })) });
  check(rules("A1:A10", "B1:B10"))();
  // A10 is the one cell that both ranges hold, and that is enough. Columns A and B above only lie
  // side by side.
  expect(check(rules("A1:A10", "A10:C10"))).toThrow("Validation ranges cannot overlap.");
});

const icons = { ref: "A1", kind: "iconSet", iconSet: "3Flags", reverse: false, showValue: true };
const bar = { ref: "A1:A100000", kind: "dataBar", colors: ["#285d9a"] };
/**
 * The value is left out rather than set to undefined, because the check refuses a min or max that
 * has the member at all.
 */
const limits = (...types: [string, number?][]) => ({
  thresholds: types.map(([type, value]) => (value === undefined ? { type } : { type, value })),
});

// "constructor" is a name that plain objects inherit, so a lookup by key alone would find
// something under it. The numbers 10 and 5 fall and are refused, while 80 percent before the
// number 5 passes, as the two types cannot be compared.
test.each<[string, object, string | undefined]>([
  ["usual icons", icons, undefined],
  ["an unknown icon set", { ...icons, iconSet: "constructor" }, "Choose a supported icon set."],
  ["icons from a minimum", { ...icons, ...limits(["min"]) }, "Use numeric, percent or percentile"],
  [
    "two limits for three icons",
    { ...icons, ...limits(["num", 1], ["num", 2]) },
    "Choose valid min",
  ],
  ["a bar over 100,000 cells", bar, undefined],
  ["a bar over 100,001 cells", { ...bar, ref: "A1:A100001" }, "Choose valid colors and a range"],
  ["a short colour", { ...bar, colors: ["#fff"] }, "Choose valid colors and a range"],
  ["falling limits", { ...bar, ...limits(["num", 10], ["num", 5]) }, "Visual thresholds must be"],
  ["limits of two kinds", { ...bar, ...limits(["percent", 80], ["num", 5]) }, undefined],
  ["a maximum first", { ...bar, ...limits(["max"], ["num", 5]) }, "Choose valid minimum"],
  [
    "no changed look",
    { ref: "A1", operator: "blank", values: [], format: {} },
    "Choose a valid cond",
  ],
  [
    "an unknown look",
    { ref: "A1", operator: "blank", values: [], format: { italic: true } },
    "Choose a valid conditional format.",
  ],
  ["bold off", { ref: "A1", operator: "blank", values: [], format: { bold: false } }, undefined],
  ["an unknown kind", { ...bar, kind: "sparkline" }, "Choose a supported formatting rule."],
])("conditional format with %s", (_, rule, sentence) => {
  const validate = check({ conditionalFormats: [rule] });
  if (sentence) expect(validate).toThrow(sentence);
  else validate();
});

const condition = { column: 0, operator: "notBlank", values: [] };

// Columns count from 0, so A1:C5 has 0 to 2 and 3 lies outside. Two conditions fit its width of
// three; it is the repeated column that is refused.
test.each<[string, object, string | undefined]>([
  ["no conditions", { ref: "A1:C2", columns: [] }, undefined],
  ["one row", { ref: "A1:C1", columns: [] }, "Select a heading row"],
  ["a column outside", { ref: "A1:C5", columns: [{ ...condition, column: 3 }] }, "Invalid filter"],
  ["a column twice", { ref: "A1:C5", columns: [condition, condition] }, "Invalid filter column."],
])("filter with %s", (_, autoFilter, sentence) => {
  const validate = check({ autoFilter });
  if (sentence) expect(validate).toThrow(sentence);
  else validate();
});

test("each kind has room for 100 rules, and null is no list", () => {
  // Every rule gets a cell of its own, A1, A2 and so on, so that overlap cannot be the reason for
  // a refusal.
  const rules = (count: number) =>
    Array.from({ length: count }, (_, row) => ({ ...list, ref: `A${row + 1}` }));
  check({ validations: rules(100) })();
  const sentence = "Use up to 100 validation and formatting rules per worksheet.";
  expect(check({ validations: rules(101) })).toThrow(sentence);
  // The member is present, so no empty list stands in for it, and null gets the same sentence as a
  // list that is too long.
  expect(check({ conditionalFormats: null })).toThrow(sentence);
});
