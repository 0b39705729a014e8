// VLOOKUP and HLOOKUP, which find a key in the first column or row of a table and give
// the cell beside or below it.

import { passSignals } from "../../formula/calculation-signals";
import { refuse, severalValues } from "../../formula/refusal";
import type { Argument, FormulaAstNode, FunctionEngine, OperandResult } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber, singleValue } from "../../formula/values/worksheet-values";
import { logical } from "../arguments/logical";
import { handedValue, worksheetScalarOperand } from "../arguments/operands";
import { functionFamily } from "../function-family";
import { entriesOf, lookupPlace } from "./line-lookup";

const lookups = new Map([
  ["VLOOKUP", { takes: [3, 4] as const, isVertical: true }],
  ["HLOOKUP", { takes: [3, 4] as const, isVertical: false }],
]);

export const lookupReference = functionFamily(lookups, ({ isVertical }, engine, args) => {
  const [keyArgument, tableArgument, indexArgument, orderArgument] = args;
  const key = keyArgument!.kind === "missing" ? 0 : singleValue(engine.evalArg(keyArgument));
  const { start, end, results } = engine.referenceData(tableArgument!);
  const index = ordinal(engine, indexArgument!);
  const order = approximate(engine, orderArgument) ? "ascending" : "none";

  const height = end.row - start.row + 1;
  const width = end.col - start.col + 1;
  const at = (along: number, across: number) =>
    results[isVertical ? along * width + across : across * width + along]!;
  const first = Array.from({ length: isVertical ? height : width }, (_, place) => at(place, 0));
  const place = lookupPlace(key, entriesOf(first), order, engine.calculationBudget);

  if (place === undefined) return failWith("#N/A");
  if (index < 1) failWith("#VALUE!");
  if (index > (isVertical ? width : height)) failWith("#REF!");
  return handedValue(at(place, index - 1));
});

/** Counted from 1. A cell with an error leads outside every table. */
function ordinal(engine: FunctionEngine, argument: Argument): number {
  const cells = referencedCells(engine, argument);
  if (cells && cells.length !== 1) refuse(severalValues);
  if (cells?.[0]!.error) return Infinity;
  const value = cells
    ? cells[0]!.value!
    : argument.kind === "missing"
      ? 0
      : engine.evalArg(argument);
  if (typeof value === "string" && value.trim() === "") failWith("#VALUE!");
  const number = plainNumber(value);
  return Number.isFinite(number) ? Math.trunc(number) : failWith("#VALUE!");
}

const plainReferences = new Set<FormulaAstNode["kind"]>(["cell", "range", "name", "structured"]);

/** None where the text is no reference, or one that can't be read. */
function referencedCells(engine: FunctionEngine, argument: Argument): OperandResult[] | undefined {
  try {
    let node = argument;
    while (node.kind === "group") node = node.value;
    return plainReferences.has(node.kind) ? engine.referenceData(argument).results : undefined;
  } catch (failure) {
    passSignals(failure);
    return undefined;
  }
}

/** Absent, the table counts as sorted; empty, it does not. */
function approximate(engine: FunctionEngine, argument: Argument | undefined): boolean {
  if (argument === undefined) return true;
  if (argument.kind === "missing") return false;
  return logical(worksheetScalarOperand(engine, argument));
}
