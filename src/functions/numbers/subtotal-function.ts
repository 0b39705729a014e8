// SUBTOTAL: sums, counts and deviations of what a filter shows. Cells that are
// subtotals themselves don't count, so a grand total may include them in its range.

import { calculatedTree } from "../../formula/formula-tree";
import { passSignals } from "../../formula/calculation-signals";
import type {
  FormulaAstNode,
  FormulaValue,
  FunctionEngine,
  SubtotalCell,
} from "../../formula/types";
import { Sum } from "../../formula/values/sums";
import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult, plainNumber } from "../../formula/values/worksheet-values";
import { worksheetScalarValue } from "../arguments/operands";
import { singleFunction } from "../function-family";

type Totals = {
  numbers: number; // how many
  filled: number; // cells that are not blank
  sum: Sum;
  product: number;
  smallest: number;
  largest: number;
  mean: number;
  squares: number; // of the distances from the mean
};

const count = 2;
const countFilled = 3;

const results = new Map<number, (totals: Totals) => number>([
  [1, ({ numbers, sum }) => (numbers > 0 ? sum.total / numbers : failWith("#DIV/0!"))],
  [count, ({ numbers }) => numbers],
  [countFilled, ({ filled }) => filled],
  [4, ({ numbers, largest }) => (numbers > 0 ? largest : 0)],
  [5, ({ numbers, smallest }) => (numbers > 0 ? smallest : 0)],
  [6, ({ numbers, product }) => (numbers > 0 ? product : 0)],
  [7, (totals) => Math.sqrt(variance(totals, totals.numbers - 1))],
  [8, (totals) => Math.sqrt(variance(totals, totals.numbers))],
  [9, ({ sum }) => sum.total],
  [10, (totals) => variance(totals, totals.numbers - 1)],
  [11, (totals) => variance(totals, totals.numbers)],
]);

export const worksheetSubtotalFunction = singleFunction("SUBTOTAL", [2, 255], (engine, args) => {
  const code = subtotalCode(worksheetScalarValue(engine, args[0]!));
  const result = results.get(code) ?? failWith("#VALUE!");

  const totals: Totals = {
    numbers: 0,
    filled: 0,
    sum: new Sum(),
    product: 1,
    smallest: Infinity,
    largest: -Infinity,
    mean: 0,
    squares: 0,
  };
  for (const argument of args.slice(1))
    for (const cell of engine.subtotalCells(argument)) {
      engine.calculationBudget.charge();
      if (!nestedSubtotal(engine, cell.formula)) addCell(totals, cell, code);
    }
  return finiteResult(result(totals));
});

/** The codes from 101 on mean the same: whether a row is hidden by hand never counts. */
function subtotalCode(value: FormulaValue): number {
  const code = Math.trunc(plainNumber(value));
  return code > 100 ? code - 100 : code;
}

function addCell(totals: Totals, cell: SubtotalCell, code: number): void {
  let value: FormulaValue;
  try {
    value = cell.read();
  } catch (failure) {
    passSignals(failure);
    if (code === countFilled) totals.filled++;
    else if (code !== count) throw failure;
    return;
  }
  if (cell.blank) return;
  totals.filled++;
  if (typeof value === "number") addNumber(totals, value);
}

function addNumber(totals: Totals, number: number): void {
  if (!Number.isFinite(number)) failWith("#NUM!");
  totals.numbers++;
  totals.sum.add(number);
  totals.product *= number;
  totals.smallest = Math.min(totals.smallest, number);
  totals.largest = Math.max(totals.largest, number);
  const distance = number - totals.mean;
  totals.mean += distance / totals.numbers;
  totals.squares += distance * (number - totals.mean);
}

function variance({ squares }: Totals, divisor: number): number {
  return divisor > 0 ? squares / divisor : failWith("#DIV/0!");
}

/** Whether a cell's formula calls SUBTOTAL anywhere. Each node looked at costs one unit. */
export function nestedSubtotal(engine: FunctionEngine, formula: string | undefined): boolean {
  if (!formula) return false;
  const waiting: FormulaAstNode[] = [calculatedTree(formula)];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    engine.calculationBudget.charge();
    if (node.kind === "call") {
      if (node.name === "SUBTOTAL") return true;
      waiting.push(...node.args);
    } else if (node.kind === "group" || node.kind === "unary") waiting.push(node.value);
    else if (node.kind === "binary") waiting.push(node.left, node.right);
  }
  return false;
}
