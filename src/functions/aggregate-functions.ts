// SUM and its relatives. They pass over a cell's text, boolean or blank, while the
// same values written in the formula are converted or refused.

import { argumentTree } from "../formula/formula-tree";
import type { FunctionFamily, OperandResult } from "../formula/types";
import { formulaOperandResults } from "./operands";
import { failWith } from "./worksheet-errors";
import { decimalNumber } from "./worksheet-values";

type Totals = {
  numbers: number; // how many
  filled: number; // items that are no blank cells
  blanks: number; // blank, or holding the empty text
  sum: number;
  product: number;
  smallest: number;
  largest: number;
};

type Aggregate = {
  takesOne?: true; // argument, where the others take up to 255
  onlyCounts?: true; // and so passes over errors and texts
  result: (totals: Totals) => number;
};

const aggregates = new Map<string, Aggregate>([
  ["SUM", { result: ({ sum }) => finite(sum) }],
  ["AVERAGE", { result: average }],
  ["COUNT", { onlyCounts: true, result: ({ numbers }) => numbers }],
  ["COUNTA", { onlyCounts: true, result: ({ filled }) => filled }],
  ["COUNTBLANK", { takesOne: true, onlyCounts: true, result: ({ blanks }) => blanks }],
  ["MIN", { result: ({ numbers, smallest }) => (numbers > 0 ? smallest : 0) }],
  ["MAX", { result: ({ numbers, largest }) => (numbers > 0 ? largest : 0) }],
  ["PRODUCT", { result: ({ numbers, product }) => (numbers > 0 ? finite(product) : 0) }],
]);

const mostArguments = 255;

export const aggregateFunction: FunctionFamily = (engine, name, args) => {
  const aggregate = aggregates.get(name);
  if (!aggregate) return { handled: false };
  if (args.length === 0 || args.length > (aggregate.takesOne ? 1 : mostArguments))
    failWith("#VALUE!");

  const totals: Totals = {
    numbers: 0,
    filled: 0,
    blanks: 0,
    sum: 0,
    product: 1,
    smallest: Infinity,
    largest: -Infinity,
  };
  for (const text of args)
    for (const item of formulaOperandResults(engine, argumentTree(text))) {
      engine.calculationBudget.charge();
      if (name === "COUNTBLANK") addBlank(totals, item);
      else addItem(totals, item, aggregate.onlyCounts);
    }
  return { handled: true, value: aggregate.result(totals) };
};

function addBlank(totals: Totals, item: OperandResult): void {
  if (!item.error && (item.blank || item.value === "")) totals.blanks++;
}

function addItem(totals: Totals, item: OperandResult, onlyCounts = false): void {
  if (item.error && !onlyCounts) failWith(item.error);
  if (item.blank && item.reference) return;
  totals.filled++;
  const number = item.error ? undefined : itemNumber(item);
  if (number === undefined) {
    if (!item.reference && !onlyCounts) failWith("#VALUE!");
    return;
  }
  if (!Number.isFinite(number)) failWith("#NUM!");
  totals.numbers++;
  totals.sum += number;
  totals.product *= number;
  if (number < totals.smallest) totals.smallest = number;
  if (number > totals.largest) totals.largest = number;
}

/** Of what isn't a number, only booleans and texts that the formula itself holds count. */
function itemNumber({ value, reference }: OperandResult): number | undefined {
  if (typeof value === "number") return value;
  if (reference) return undefined;
  if (typeof value === "boolean") return value ? 1 : 0;
  return typeof value === "string" ? decimalNumber(value) : undefined;
}

function average({ numbers, sum }: Totals): number {
  return numbers > 0 ? finite(sum / numbers) : failWith("#DIV/0!");
}

function finite(result: number): number {
  return Number.isFinite(result) ? result : failWith("#NUM!");
}
