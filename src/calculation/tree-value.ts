// The value of an expression, calculated along its syntax tree. What needs the workbook is
// asked of the engine.

import { added } from "../formula/values/sums";
import { failWith } from "../formula/values/worksheet-errors";
import {
  longestWorksheetText,
  plainNumber,
  worksheetText,
} from "../formula/values/worksheet-values";
import type {
  BinaryOperator,
  ComparisonSign,
  FormulaAstNode,
  FormulaValue,
} from "../formula/types";
import { compareOperands, type ComparisonOperand } from "./comparison";
import { worksheetNumberLiteral } from "./number-literal";

type BinaryNode = Extract<FormulaAstNode, { kind: "binary" }>;

/** A range whose ends are calculated. */
type RangeNode = BinaryNode & { readonly operator: ":" };

export type AskedNode =
  Extract<FormulaAstNode, { kind: "cell" | "range" | "name" | "structured" | "call" }> | RangeNode;

/** What an expression asks of the workbook. */
export type AskedWorkbook = {
  valueOf(node: AskedNode): FormulaValue;
  /** Tells whether an operand is a blank cell. */
  comparisonOperand(node: FormulaAstNode, value: FormulaValue): ComparisonOperand;
};

export function treeValue(node: FormulaAstNode, workbook: AskedWorkbook): FormulaValue {
  switch (node.kind) {
    case "number":
      return worksheetNumberLiteral(String(node.value));
    case "string":
    case "boolean":
      return node.value;
    case "error":
      return failWith(node.value);
    case "missing":
      return "";
    case "group":
      return treeValue(node.value, workbook);
    case "unary": {
      const value = treeValue(node.value, workbook);
      if (node.operator === "+") return value;
      return node.operator === "-" ? 0 - plainNumber(value) : plainNumber(value) / 100 + 0;
    }
    case "binary":
      if (!isRange(node)) return chainValue(node, workbook);
  }
  return workbook.valueOf(node);
}

/** A chain such as 1+2+3 is nested to the left as deep as it is long, and so is walked in a loop. */
function chainValue(last: BinaryNode, workbook: AskedWorkbook): FormulaValue {
  const chain = [last];
  for (let { left } = last; left.kind === "binary" && !isRange(left); { left } = left)
    chain.push(left);
  let value = treeValue(chain.at(-1)!.left, workbook);
  for (const node of chain.reverse()) {
    const right = treeValue(node.right, workbook);
    value = isComparison(node.operator)
      ? compareOperands(
          node.operator,
          isCompared(node.left) ? { value } : workbook.comparisonOperand(node.left, value),
          workbook.comparisonOperand(node.right, right),
        )
      : calculate(node.operator, value, right);
  }
  return value;
}

const isRange = (node: BinaryNode): node is RangeNode => node.operator === ":";

const isComparison = (operator: BinaryOperator): operator is ComparisonSign =>
  /^[<=>]/.test(operator);

const isCompared = (node: FormulaAstNode) => node.kind === "binary" && isComparison(node.operator);

function calculate(operator: BinaryOperator, left: FormulaValue, right: FormulaValue) {
  return operator === "&" ? joined(left, right) : arithmetic(operator, left, right) + 0;
}

function arithmetic(operator: BinaryOperator, left: FormulaValue, right: FormulaValue): number {
  switch (operator) {
    case "+":
      return added(plainNumber(left), plainNumber(right));
    case "-":
      return added(plainNumber(left), -plainNumber(right));
    case "*":
      return plainNumber(left) * plainNumber(right);
    case "/":
      return quotient(left, plainNumber(right));
    case "^":
      return plainNumber(left) ** plainNumber(right);
  }
  return failWith("#VALUE!");
}

function quotient(dividend: FormulaValue, divisor: number): number {
  return divisor === 0 ? failWith("#DIV/0!") : plainNumber(dividend) / divisor;
}

function joined(left: FormulaValue, right: FormulaValue): string {
  const end = worksheetText(right);
  const text = worksheetText(left) + end;
  return text.length > longestWorksheetText ? failWith("#VALUE!") : text;
}
