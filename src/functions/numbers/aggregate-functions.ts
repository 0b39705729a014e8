// SUM and its relatives. They pass over a cell's text, boolean or blank, while the
// same values written in the formula are converted or refused.

import type { OperandResult } from "../../formula/types";
import { Sum } from "../../formula/values/sums";
import { failWith } from "../../formula/values/worksheet-errors";
import { decimalNumber, finiteResult } from "../../formula/values/worksheet-values";
import { listedItems } from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";

type Totals = {
  numbers: number; // how many
  filled: number; // items that are no blank cells
  blanks: number; // blank, or holding the empty argument
  sum: Sum;
  product: number;
  smallest: number;
  largest: number;
};

type Aggregate = {
  takes: ArgumentCount;
  add: (totals: Totals, item: OperandResult) => void;
  result: (totals: Totals) => number;
};

const many: ArgumentCount = [1, 255];

const aggregates = new Map<string, Aggregate>([
  ["SUM", { takes: many, add: addItem, result: ({ sum }) => finiteResult(sum.total) }],
  ["AVERAGE", { takes: many, add: addItem, result: average }],
  ["COUNT", { takes: many, add: countItem, result: ({ numbers }) => numbers }],
  ["COUNTA", { takes: many, add: countItem, result: ({ filled }) => filled }],
  ["COUNTBLANK", { takes: 1, add: countBlank, result: ({ blanks }) => blanks }],
  [
    "MIN",
    { takes: many, add: addItem, result: ({ numbers, smallest }) => (numbers ? smallest : 0) },
  ],
  ["MAX", { takes: many, add: addItem, result: ({ numbers, largest }) => (numbers ? largest : 0) }],
  ["PRODUCT", { takes: many, add: addItem, result: product }],
]);

export const aggregateFunction = functionFamily(aggregates, ({ add, result }, engine, args) => {
  const totals: Totals = {
    numbers: 0,
    filled: 0,
    blanks: 0,
    sum: new Sum(),
    product: 1,
    smallest: Infinity,
    largest: -Infinity,
  };
  for (const argument of args) {
    for (const item of listedItems(engine, argument)) {
      engine.calculationBudget.charge();
      add(totals, item);
    }
  }
  return result(totals);
});

function addItem(totals: Totals, item: OperandResult): void {
  if (item.error) failWith(item.error);
  if (item.blank && item.reference) return;
  const number = itemNumber(item);
  if (number !== undefined) addNumber(totals, number);
  else if (!item.reference) failWith("#VALUE!");
}

/** Errors, and texts that are no numbers, are counted as filled and nothing else. */
function countItem(totals: Totals, item: OperandResult): void {
  if (item.blank && item.reference) return;
  totals.filled++;
  const number = item.error ? undefined : itemNumber(item);
  if (number !== undefined) addNumber(totals, number);
}

function countBlank(totals: Totals, item: OperandResult): void {
  if (!item.error && (item.blank || item.value === "")) totals.blanks++;
}

function addNumber(totals: Totals, number: number): void {
  if (!Number.isFinite(number)) failWith("#NUM!");
  totals.numbers++;
  totals.sum.add(number);
  totals.product *= number;
  if (number < totals.smallest) totals.smallest = number + 0;
  if (number > totals.largest) totals.largest = number + 0;
}

/** Of what isn't a number, only booleans and texts that the formula itself holds count. */
function itemNumber({ value, reference }: OperandResult): number | undefined {
  if (typeof value === "number") return value;
  if (reference) return undefined;
  if (typeof value === "boolean") return value ? 1 : 0;
  return typeof value === "string" ? decimalNumber(value) : undefined;
}

function average({ numbers, sum }: Totals): number {
  return numbers > 0 ? finiteResult(sum.total / numbers) : failWith("#DIV/0!");
}

function product({ numbers, product }: Totals): number {
  return numbers > 0 ? finiteResult(product) : 0;
}
