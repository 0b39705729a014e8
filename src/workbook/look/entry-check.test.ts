import { expect, test } from "vitest";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { enterCellText } from "../edits/cells/cell-input";
import { enterChoice } from "../edits/cells/enter-choice";
import type { ListValidation, ValidationRule } from "../model/data-rules";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";
import {
  cellValidationMessage,
  validationEvaluator,
  type ValidationEvaluator,
} from "./entry-check";
import { dependentListItems, offeredChoices } from "./list-choices";

/** Answers references with the given rows, and conditions with `answer`. */
function evaluator(ranges: Record<string, unknown[][]>, answer: unknown = true) {
  return Object.assign(() => answer, {
    referenceMatrix: (text: string) => {
      if (!(text in ranges)) throw new Error("#NAME?");
      return ranges[text];
    },
    parseArguments: (text: string) => text.split(";").map((part) => part.trim()),
  }) as unknown as ValidationEvaluator;
}

const message = (rule: object, value: unknown, evaluate = evaluator({})) => {
  const validation = { ref: "A1:A9", allowBlank: true, message: "", ...rule } as ValidationRule;
  const sheet: WorksheetModel = { name: "Sheet1", cells: {}, validations: [validation] };
  return cellValidationMessage(sheet, "A2", value, evaluate);
};

const refused = "This value does not meet the cell’s validation rule.";
const whole = { type: "whole", operator: "between", values: ["1", "10"] };
const short = { type: "textLength", operator: "lessThanOrEqual", values: ["3"] };

test.each([
  [whole, 5, ""],
  [whole, 5.5, refused],
  [whole, "five", refused],
  [{ ...whole, type: "decimal" }, 5.5, ""],
  [{ ...whole, message: "One to ten, please." }, 11, "One to ten, please."],
  [short, 1234, refused],
  [short, "\u{1f600}\u{1f600}", refused], // each counts as two
  [{ ...whole, allowBlank: false }, "", "This cell cannot be empty."],
  [whole, "", ""],
  [{ type: "list", items: ["Red", "Blue"] }, "rEd", ""],
  [{ type: "list", items: ["Red", "Blue"] }, "Green", "Choose a value from the allowed list."],
  [{ type: "list", items: ["12/31/2026"] }, 46387, ""],
  [{ type: "list", items: ["1,250"] }, "1250", ""], // as typed numbers are kept
])("%j answers %j with %j", (rule, value, expected) => {
  expect(message(rule, value)).toBe(expected);
});

test("a text is as long as it was typed", () => {
  const rule = { ...short, values: ["4"], ref: "A1:A9", allowBlank: true, message: "" };
  const validations = [rule as ValidationRule];
  const model: WorkbookModel = {
    kind: "workbook",
    sheets: [{ name: "One", cells: {}, validations }],
  };
  const enter = (text: string) => enterCellText(model, 0, "A1", text);
  for (const text of ["9:15", "1234", "7.5%"]) expect(() => enter(text)).not.toThrow();
  for (const text of ["10:15", "12345"]) expect(() => enter(text)).toThrow(refused);
});

const choices = (formula: string, evaluate: ValidationEvaluator) =>
  dependentListItems(
    { type: "list", ref: "A2:A10", allowBlank: true, message: "", formula },
    "A5",
    evaluate,
  );

test("a list from cells moves with the cell, without blanks and repeated values", () => {
  const source = [["Red"], ["red"], [""], [7], [true]];
  const { items, error } = choices("=B2:B6", evaluator({ "B5:B9": source }));
  expect([items, error]).toEqual([["Red", "7", "TRUE"], ""]);
});

test("the list shows dates as their cells do, and the cell gets the value", () => {
  const rule = { ref: "A1:A9", type: "list", allowBlank: true, message: "", formula: "=$C$1:$C$3" };
  const model = {
    kind: "workbook",
    sheets: [
      {
        name: "One",
        cells: {
          A2: { format: { bold: true } },
          A3: { format: { numberFormat: "percent" } },
          A4: { format: { numberFormat: "text" } },
          C1: { value: 45292, format: { numberFormat: "date" } },
          C2: { value: true, type: "boolean" },
          C3: { value: "12", type: "text" },
        },
        validations: [rule],
      },
    ],
  } as unknown as WorkbookModel;
  const evaluate = validationEvaluator(createWorksheetEngine(model, "One"));
  const { items: choices } = offeredChoices(rule as ListValidation, "A2", evaluate, model);
  expect(choices.map(({ shown }) => shown)).toEqual(["1/1/24", "TRUE", "12"]);
  const enteredInto = (address: string) =>
    choices.map(({ entry }) => enterChoice(model, 0, address, entry).sheets[0].cells[address]);
  expect(enteredInto("A2")).toEqual([
    { value: 45292, type: "number", format: { bold: true, numberFormat: "date" } },
    { value: true, type: "boolean", format: { bold: true } },
    { value: "12", type: "text", format: { bold: true } },
  ]);
  for (const address of ["A3", "A4"])
    expect(enteredInto(address).map(({ value }) => value)).toEqual([45292, true, "12"]);
});

test("a selection chooses where the list comes from", () => {
  const ranges = { X: [["yes"]], Y: [["no"]] };
  expect(choices("=IF(1;X;Y)", evaluator(ranges, false)).items).toEqual(["no"]);
  const nested = (depth: number) => "IF(1;X;".repeat(depth) + "Y" + ")".repeat(depth);
  const rightmost = Object.assign(evaluator(ranges, false), {
    parseArguments: (text: string) => ["1", "X", text.slice("1;X;".length)],
  });
  expect(choices(`=${nested(16)}`, rightmost).items).toEqual(["no"]);
  expect(choices(`=${nested(17)}`, rightmost).error).toContain("up to 16 nested IF selections");
});

test.each([
  [
    [
      ["a", "b"],
      ["c", "d"],
    ],
    "Choose one column or one row for the list.",
  ],
  [[["#N/A"]], "The source contains a calculation error."],
  [[[""]], "The source list is empty."],
  [Array(1001).fill([""]), "Use up to 1,000 source cells."],
  [undefined, "Check its range or defined name."],
])("an unusable source says why", (rows, advice) => {
  const { items, error } = choices("=Names", evaluator(rows ? { Names: rows } : {}));
  expect([items, error]).toEqual([[], `The allowed list is unavailable. ${advice}`]);
});
