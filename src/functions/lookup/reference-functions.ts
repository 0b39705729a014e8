// Functions that tell where a reference lies and which formula it holds.

import { passSignals } from "../../formula/calculation-signals";
import { type CellPosition, parseCellRef } from "../../formula/cell-address";
import { refuse, severalValues } from "../../formula/refusal";
import type { FunctionEngine } from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { singleValue } from "../../formula/values/worksheet-values";
import { refuseEachCell } from "../arguments/each-cell";
import { type ArgumentCount, functionFamily } from "../function-family";

type ReferenceFunction = {
  takes: ArgumentCount;
  compute: (engine: FunctionEngine, text: string) => number | boolean | string;
};

const referenceFunctions = new Map<string, ReferenceFunction>([
  ["ROW", { takes: [0, 1], compute: (engine, text) => firstCell(engine, text, "row").row + 1 }],
  ["COLUMN", { takes: [0, 1], compute: (engine, text) => firstCell(engine, text, "col").col + 1 }],
  ["ROWS", { takes: 1, compute: (engine, text) => sizeOf(engine, text).height }],
  ["COLUMNS", { takes: 1, compute: (engine, text) => sizeOf(engine, text).width }],
  ["ISFORMULA", { takes: 1, compute: (engine, text) => firstFormula(engine, text) !== undefined }],
  ["FORMULATEXT", { takes: 1, compute: formulaText }],
]);

export const worksheetReferenceFunction = functionFamily(
  referenceFunctions,
  ({ compute }, engine, [text = ""]) => compute(engine, text),
);

/** The top-left cell of a reference, or else the cell that is being calculated. */
function firstCell(engine: FunctionEngine, text: string, line: "row" | "col"): CellPosition {
  if (text) {
    const { start, end } = engine.referenceLocation(text);
    return engine.isWithinList && end[line] > start[line] ? refuse(severalValues) : start;
  }
  engine.calculationBudget.charge(); // as for any other cell
  return parseCellRef(engine.currentCell ?? "A1") ?? failWith("#REF!");
}

/** A single value that is no reference has the size of one cell. */
function sizeOf(engine: FunctionEngine, text: string): { height: number; width: number } {
  try {
    const { start, end } = engine.referenceLocation(text);
    return { height: end.row - start.row + 1, width: end.col - start.col + 1 };
  } catch (failure) {
    passSignals(failure);
    engine.asList(() => singleValue(engine.evalArg(text)));
    return { height: 1, width: 1 };
  }
}

function formulaText(engine: FunctionEngine, text: string): string {
  return firstFormula(engine, text) ?? failWith("#N/A");
}

function firstFormula(engine: FunctionEngine, text: string): string | undefined {
  refuseEachCell(engine, text);
  return engine.referenceFormula(text);
}
