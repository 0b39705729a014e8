// VLOOKUP and HLOOKUP, which find a key in the first column or row of a table and give
// the cell beside or below it.

import { rangeSize } from "../../formula/cell-area";
import { refuse, severalValues } from "../../formula/refusal";
import type { Argument, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { plainNumber, singleValue } from "../../formula/values/worksheet-values";
import { logical } from "../arguments/logical";
import { endsAlike, handedValue, plainCells, worksheetScalarOperand } from "../arguments/operands";
import { functionFamily } from "../function-family";
import { lookupPlace } from "./line-lookup";

const lookups = new Map([
  ["VLOOKUP", { takes: [3, 4] as const, isVertical: true }],
  ["HLOOKUP", { takes: [3, 4] as const, isVertical: false }],
]);

export const lookupReference = functionFamily(lookups, ({ isVertical }, engine, args) => {
  const [keyArgument, tableArgument, indexArgument, orderArgument] = args;
  const key = keyArgument!.kind === "missing" ? 0 : singleValue(engine.evalArg(keyArgument));
  const table = engine.referenceData(tableArgument!);
  const index = ordinal(engine, indexArgument!);
  const order = approximate(engine, orderArgument) ? "ascending" : "none";

  const { start, end } = table;
  const last = isVertical ? { row: end.row, col: start.col } : { row: start.row, col: end.col };
  const line = table.part({ start, end: last });
  const isFromEnd = order === "none" && isVertical && endsAlike(tableArgument!);
  const keys = isFromEnd ? line.fromEnd : line.list;
  const place = lookupPlace(key, keys, order, engine);

  if (place === undefined) return failWith("#N/A");
  if (index < 1) failWith("#VALUE!");
  const { rows, columns } = rangeSize(table);
  if (index > (isVertical ? columns : rows)) failWith("#REF!");
  const [down, right] = isVertical ? [place, index - 1] : [index - 1, place];
  return handedValue(table.cell({ row: start.row + down, col: start.col + right }));
});

/** Counted from 1. A cell with an error leads outside every table. */
function ordinal(engine: FunctionEngine, argument: Argument): number {
  const cells = plainCells(engine, argument)?.results;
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

/** Absent, the table counts as sorted; empty, it does not. */
function approximate(engine: FunctionEngine, argument: Argument | undefined): boolean {
  if (argument === undefined) return true;
  if (argument.kind === "missing") return false;
  return logical(worksheetScalarOperand(engine, argument));
}
