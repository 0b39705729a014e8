// Functions that tell where a reference lies and which formula it holds.

import { passSignals } from "../../formula/calculation-signals";
import { type CellPosition, parseCellRef } from "../../formula/cell-address";
import { refuse, severalValues } from "../../formula/refusal";
import { isGiven } from "../../formula/types";
import type { Argument, FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { singleValue } from "../../formula/values/worksheet-values";
import { refuseEachCell } from "../arguments/each-cell";
import { type ArgumentCount, functionFamily } from "../function-family";

type ReferenceFunction = {
  takes: ArgumentCount;
  compute: (engine: FunctionEngine, argument: Argument) => number | boolean | string;
};

const referenceFunctions = new Map<string, ReferenceFunction>([
  [
    "ROW",
    { takes: [0, 1], compute: (engine, argument) => firstCell(engine, argument, "row").row + 1 },
  ],
  [
    "COLUMN",
    { takes: [0, 1], compute: (engine, argument) => firstCell(engine, argument, "col").col + 1 },
  ],
  ["ROWS", { takes: 1, compute: (engine, argument) => sizeOf(engine, argument).height }],
  ["COLUMNS", { takes: 1, compute: (engine, argument) => sizeOf(engine, argument).width }],
  [
    "ISFORMULA",
    { takes: 1, compute: (engine, argument) => firstFormula(engine, argument) !== undefined },
  ],
  ["FORMULATEXT", { takes: 1, compute: formulaText }],
]);

const missing: Argument = { kind: "missing" };

export const worksheetReferenceFunction = functionFamily(
  referenceFunctions,
  ({ compute }, engine, [node = missing]) => compute(engine, node),
);

/** The top-left cell of a reference, or else the cell that is being calculated. */
function firstCell(engine: FunctionEngine, argument: Argument, line: "row" | "col"): CellPosition {
  if (isGiven(argument)) {
    const { start, end } = engine.referenceLocation(argument);
    return engine.isWithinList && end[line] > start[line] ? refuse(severalValues) : start;
  }
  engine.calculationBudget.charge(); // as for any other cell
  return parseCellRef(engine.currentCell ?? "A1") ?? failWith("#REF!");
}

/** A single value that is no reference has the size of one cell. */
function sizeOf(engine: FunctionEngine, argument: Argument): { height: number; width: number } {
  try {
    const { start, end } = engine.referenceLocation(argument);
    return { height: end.row - start.row + 1, width: end.col - start.col + 1 };
  } catch (failure) {
    passSignals(failure);
    engine.asList(() => singleValue(engine.evalArg(argument)));
    return { height: 1, width: 1 };
  }
}

function formulaText(engine: FunctionEngine, argument: Argument): string {
  return firstFormula(engine, argument) ?? failWith("#N/A");
}

function firstFormula(engine: FunctionEngine, argument: Argument): string | undefined {
  refuseEachCell(engine, argument);
  return engine.referenceFormula(argument);
}
