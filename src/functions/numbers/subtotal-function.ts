// SUBTOTAL: sums, counts and deviations of what a filter shows. Cells that are subtotals
// themselves don't count, so a grand total may include them in its range.

import { calculatedTree } from "../../formula/formula-tree";
import { nodesOf } from "../../formula/tree-nodes";
import type { Argument, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { finiteResult, plainNumber } from "../../formula/values/worksheet-values";
import { worksheetScalarValue } from "../arguments/operands";
import { singleFunction } from "../function-family";
import { aggregates, ofTotals } from "./aggregate-functions";
import {
  ofNumbers,
  sampleDeviation,
  sampleVariance,
  wholeDeviation,
  wholeVariance,
} from "./statistics-functions";

const shown = (engine: FunctionEngine, argument: Argument) => engine.shownCells(argument);

const summaries = [
  ...["AVERAGE", "COUNT", "COUNTA", "MAX", "MIN", "PRODUCT"].map(aggregateOfShown),
  ofNumbers("sample deviation", sampleDeviation, shown),
  ofNumbers("whole deviation", wholeDeviation, shown),
  aggregateOfShown("SUM"),
  ofNumbers("sample variance", sampleVariance, shown),
  ofNumbers("whole variance", wholeVariance, shown),
];

function aggregateOfShown(name: string) {
  return ofTotals(aggregates.get(name)!, shown);
}

/** The codes from 101 on mean the same: whether a row is hidden by hand never counts. */
export const worksheetSubtotalFunction = singleFunction("SUBTOTAL", [2, 255], (engine, args) => {
  const [codeArgument, ...references] = args;
  const code = Math.trunc(plainNumber(worksheetScalarValue(engine, codeArgument!)));
  const summary = summaries[(code > 100 ? code - 100 : code) - 1] ?? failWith("#VALUE!");
  return finiteResult(summary(engine, ...references));
});

/** Whether a cell's formula calls SUBTOTAL anywhere. */
export function callsSubtotal(formula: string): boolean {
  if (!/subtotal/i.test(formula)) return false;
  for (const node of nodesOf(calculatedTree(formula)))
    if (node.kind === "call" && node.name === "SUBTOTAL") return true;
  return false;
}
