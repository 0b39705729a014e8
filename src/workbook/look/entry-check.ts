// Checks what is typed or pasted into a cell against the validation rule there.

import { formulaExpressionText } from "../../formula/formula-text";
import { calculatedTree } from "../../formula/formula-tree";
import type {
  FormulaValue,
  ReferenceLocation,
  ScalarValue,
  WorksheetEngine,
} from "../../formula/types";
import { typedText } from "../analysis/value-text";
import { typedValue } from "../edits/cells/typed-value";
import type { ValidationRule } from "../model/data-rules";
import type { WorksheetModel } from "../model/workbook-model";
import { foldedText, matchesComparison, numericReading } from "../rules/comparison";
import { inDataRange } from "../rules/rule-range";
import { ruleMatches, type CellEvaluator } from "./formula-rule";
import { dependentListItems } from "./list-choices";

/** References are formula text without "=". */
export type ValidationEvaluator = CellEvaluator & {
  referenceMatrix(reference: string, origin?: string): ScalarValue[][];
  referenceLocation(reference: string, origin?: string): ReferenceLocation;
  /** How days are counted. */
  date1904?: boolean;
  /** The arguments between the parentheses of a call. */
  parseArguments(text: string): string[];
};

/** Calculates beside the cells, so that a rule may read the very cell that it checks. */
export function validationEvaluator(engine: WorksheetEngine): ValidationEvaluator {
  const evaluate = (formula: string, address: string) =>
    engine.evaluate(formula, `validation:${address}`);
  return Object.assign(evaluate, {
    date1904: engine.date1904,
    referenceMatrix: (text: string, origin?: string) =>
      engine.referenceMatrix(calculatedTree(text), origin),
    referenceLocation: (text: string, origin?: string) =>
      engine.referenceLocation(calculatedTree(text), origin),
    parseArguments(text: string) {
      const call = calculatedTree(`CHOOSE(${text})`);
      return call.kind === "call" ? call.args.map(formulaExpressionText) : [];
    },
  });
}

/**
 * Why the cell can't show this value, or the empty text when it can. `value` is what it
 * would show after the edit: of a formula, the result.
 */
export function cellValidationMessage(
  sheet: WorksheetModel,
  address: string,
  value: unknown,
  evaluate: ValidationEvaluator,
): string {
  const rule = sheet.validations?.find(({ ref }) => inDataRange(ref, address));
  if (!rule) return "";
  if (value === undefined || value === null || value === "")
    return rule.allowBlank ? "" : rule.message || "This cell cannot be empty.";

  if (rule.type === "list") {
    const { items, error } = dependentListItems(rule, address, evaluate);
    if (error) return error;
    const entry = foldedText(value);
    const { date1904 } = evaluate;
    const meaning = (value: unknown) => numericReading(value) ?? value; // 1250 for "1250", too
    const isEntry = (item: string) =>
      foldedText(item) === entry ||
      meaning(typedValue(item, { date1904 })?.value) === meaning(value);
    if (items.some(isEntry)) return "";
    return rule.message || "Choose a value from the allowed list.";
  }
  const text = () => typedText(value as FormulaValue, sheet.cells[address]?.format, evaluate);
  if (passes(rule, address, rule.type === "textLength" ? text().length : value, evaluate))
    return "";
  return rule.message || "This value does not meet the cell’s validation rule.";
}

function passes(
  rule: Exclude<ValidationRule, { type: "list" }>,
  address: string,
  value: unknown,
  evaluate: ValidationEvaluator,
): boolean {
  if (rule.type === "custom") return ruleMatches(rule, address, evaluate);
  const number = numericReading(value);
  if (number === undefined || (rule.type === "whole" && !Number.isInteger(number))) return false;
  return matchesComparison(number, rule.operator, rule.values);
}
