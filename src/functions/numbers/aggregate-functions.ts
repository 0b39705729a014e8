// SUM and its relatives. They pass over a cell's text, boolean or blank, while the
// same values written in the formula are converted or refused.

import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult } from "../../formula/values/worksheet-values";
import { type ReadList, type Summary, unorderedCells } from "../arguments/operands";
import { type ArgumentCount, functionFamily } from "../function-family";
import { stepsToAdd, Totals, totalsOf } from "./totals";

type Aggregate = {
  takes: ArgumentCount;
  result: (totals: Totals) => number;
  /** What can't be added is still counted. */
  countsErrors?: true;
};

const many: ArgumentCount = [1, 255];

export const aggregates: ReadonlyMap<string, Aggregate> = new Map<string, Aggregate>([
  ["SUM", { takes: many, result: ({ sum }) => finiteResult(sum.total) }],
  ["AVERAGE", { takes: many, result: average }],
  ["COUNT", { takes: many, result: ({ numbers }) => numbers, countsErrors: true }],
  ["COUNTA", { takes: many, result: ({ filled }) => filled, countsErrors: true }],
  ["COUNTBLANK", { takes: 1, result: ({ blanks }) => blanks, countsErrors: true }],
  ["MIN", { takes: many, result: ({ numbers, smallest }) => (numbers ? smallest : 0) }],
  ["MAX", { takes: many, result: ({ numbers, largest }) => (numbers ? largest : 0) }],
  ["PRODUCT", { takes: many, result: product }],
]);

export const aggregateFunction = functionFamily(aggregates, (aggregate, engine, args) =>
  ofTotals(aggregate, unorderedCells)(engine, ...args),
);

/** The same for arguments that are read in another way. */
export function ofTotals({ result, countsErrors }: Aggregate, read: ReadList): Summary {
  return (engine, ...args) => {
    let totals: Totals | undefined;
    for (const argument of args) {
      const list = read(engine, argument);
      if (!totals) totals = totalsOf(list);
      else {
        engine.calculationBudget.chargeSteps(list.count * stepsToAdd);
        for (let place = 0; place < list.count; place++) totals.add(list.items[place]!);
      }
      const error = list.isFromEnd ? totals.lastError : totals.error;
      if (error && !countsErrors) failWith(error);
    }
    return result(totals!);
  };
}

function average({ numbers, sum }: Totals): number {
  return numbers > 0 ? finiteResult(sum.total / numbers) : failWith("#DIV/0!");
}

function product({ numbers, product }: Totals): number {
  return numbers > 0 ? finiteResult(product) : 0;
}
