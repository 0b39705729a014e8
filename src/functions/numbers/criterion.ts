// What COUNTIF and its relatives look for, such as 5, ">=5", "<>" or "b*". Looking for
// "5" finds the number and the text, but only numbers can be above or below it.

import type { CalculationBudget } from "../../formula/calculation-budget";
import type {
  Argument,
  ComparisonSign,
  FormulaValue,
  FunctionEngine,
  OperandResult,
  ScalarValue,
} from "../../formula/types";
import { worksheetErrorCode } from "../../formula/values/worksheet-error-codes";
import { isSameNumber } from "../../formula/values/same-number";
import { holdsFor, numberOrder, textOrder } from "../../formula/values/value-order";
import { decimalNumber, singleValue } from "../../formula/values/worksheet-values";
import { isLogicalText } from "../arguments/logical";
import { worksheetScalarOperand } from "../arguments/operands";
import { textKey } from "../lookup/value-places";
import { worksheetWildcard } from "../text/wildcards";

type CellTest = (cell: OperandResult) => boolean;

export type Criterion = {
  key: string; // the same for criteria that say the same
  matches: CellTest;
  /** The value that cells must equal, where that is all. */
  equals: ScalarValue | undefined;
};

/** Reads a criterion from an argument. Each cell that it tests is charged. */
export function criterion(engine: FunctionEngine, argument: Argument): Criterion {
  const { calculationBudget } = engine;
  const { error, blank, value } = worksheetScalarOperand(engine, argument);
  const { sign, wanted } = condition(error ?? (blank ? 0 : value));
  const matches = cellTest(sign, wanted, calculationBudget);
  const isPlain = wanted !== "" && !isErrorName(wanted) && !isPattern(wanted);
  return {
    key: JSON.stringify([sign, wanted]),
    matches(cell) {
      calculationBudget.charge();
      return matches(cell);
    },
    equals: sign === "=" && isPlain ? wanted : undefined,
  };
}

function isPattern(wanted: ScalarValue): boolean {
  return /[*?~]/.test(String(wanted));
}

type Condition = { sign: ComparisonSign; wanted: ScalarValue };

const signed = /^(<=|>=|<>|=|<|>)?(.*)$/s;

function condition(written: FormulaValue): Condition {
  const value = singleValue(written);
  if (typeof value !== "string") return { sign: "=", wanted: value };
  const [, sign = "=", text] = signed.exec(value)!;
  return { sign: sign as ComparisonSign, wanted: decimalNumber(text!) ?? logicalOrText(text!) };
}

function logicalOrText(text: string): boolean | string {
  const upper = text.toUpperCase();
  if (isLogicalText(text)) return upper === "TRUE";
  return isErrorName(upper) ? upper : text;
}

/** Those that can be looked for. "#CALC!" is an ordinary text here. */
function isErrorName(text: ScalarValue): boolean {
  return worksheetErrorCode(String(text)) !== undefined;
}

function cellTest(sign: ComparisonSign, wanted: ScalarValue, budget: CalculationBudget): CellTest {
  const holds = equalityTest(wanted, budget);
  switch (sign) {
    case "=":
      return (cell) => holds(cell) || readsAs(cell, wanted);
    case "<>":
      return (cell) => !holds(cell);
    default:
      return orderTest(sign, wanted);
  }
}

/** Tells the cells that hold the value itself. All others are unequal to it. */
function equalityTest(wanted: ScalarValue, budget: CalculationBudget): CellTest {
  if (wanted === "") return ({ blank }) => blank;
  if (isErrorName(wanted)) return ({ error }) => error === wanted;
  if (typeof wanted === "number") return ({ value }) => isNumber(value, wanted);
  if (typeof wanted === "boolean") return ({ value }) => value === wanted;
  if (!isPattern(wanted)) {
    const key = textKey(wanted);
    return (cell) => isText(cell) && textKey(String(cell.value)) === key;
  }
  const matches = worksheetWildcard(wanted, budget);
  return (cell) => isText(cell) && matches(cell.value!);
}

function isText({ value, blank }: OperandResult): boolean {
  return typeof value === "string" && !blank;
}

/** An empty text reads as a blank cell, and a text of digits as their number. */
function readsAs({ value }: OperandResult, wanted: ScalarValue): boolean {
  if (typeof value !== "string") return false;
  return typeof wanted === "number"
    ? isNumber(decimalNumber(value), wanted)
    : wanted === "" && !value;
}

function isNumber(value: ScalarValue | undefined, wanted: number): boolean {
  return typeof value === "number" && isSameNumber(value, wanted);
}

/** Only numbers and texts have an order, each among their own. */
function orderTest(sign: "<" | ">" | "<=" | ">=", wanted: ScalarValue): CellTest {
  const holds = holdsFor[sign];
  if (typeof wanted === "number")
    return ({ value }) => typeof value === "number" && holds(numberOrder(value, wanted));
  if (typeof wanted !== "string" || wanted === "" || isErrorName(wanted)) return () => false;
  return (cell) => isText(cell) && holds(textOrder(String(cell.value), wanted));
}
