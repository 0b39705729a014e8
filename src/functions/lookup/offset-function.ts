// OFFSET: the cells that lie a number of rows and columns away from others.

import { isOnGrid, rectangleBetween } from "../../formula/cell-address";
import type { FormulaAstNode, FunctionEngine, ReferenceLocation } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { handedValues, worksheetNumberArgument } from "../arguments/operands";
import { singleFunction } from "../function-family";

export const worksheetOffsetFunction = singleFunction("OFFSET", [3, 5], (engine, args) =>
  handedValues(engine.referenceData({ kind: "call", name: "OFFSET", args }).results),
);

/** The area that an OFFSET with these arguments means. `resolve` finds the cells of the first. */
export function offsetReferenceLocation(
  engine: FunctionEngine,
  args: readonly FormulaAstNode[],
  resolve: (node: FormulaAstNode) => ReferenceLocation,
): ReferenceLocation {
  if (args.length < 3 || args.length > 5) failWith("#VALUE!");
  const { sheet, start, end } = resolve(args[0]!);
  const number = (node: FormulaAstNode | undefined, absent = 0) => {
    if (!node || node.kind === "missing") return absent;
    return Math.trunc(worksheetNumberArgument(engine, node));
  };
  const rows = number(args[1]);
  const columns = number(args[2]);
  const height = number(args[3], end.row - start.row + 1);
  const width = number(args[4], end.col - start.col + 1);
  if (height === 0 || width === 0) failWith("#REF!");

  const corner = { row: start.row + rows, col: start.col + columns };
  const opposite = { row: corner.row + reach(height), col: corner.col + reach(width) };
  if (!isOnGrid(corner) || !isOnGrid(opposite)) failWith("#REF!");
  return { sheet, ...rectangleBetween(corner, opposite) };
}

/** A negative size extends up or to the left, and the first cell always belongs to it. */
function reach(size: number): number {
  return size > 0 ? size - 1 : size + 1;
}
