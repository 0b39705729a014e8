// INDEX, which gives values here. Where its cells matter, references read them.

import { passSignals } from "../../formula/calculation-signals";
import { isGiven } from "../../formula/types";
import type { Argument, FormulaValue, FunctionEngine, ReferenceData } from "../../formula/types";
import { singleValue } from "../../formula/values/worksheet-values";
import { handedValues, worksheetNumberArgument } from "../arguments/operands";
import { singleFunction } from "../function-family";
import { indexedPart } from "./index-selection";

const singleCell = { start: { row: 0, col: 0 }, end: { row: 0, col: 0 } };

export const indexFunction = singleFunction("INDEX", [2, 3], (engine, args) => {
  const source = cellsOrValue(engine, args[0]!);
  const ordinal = (argument?: Argument) =>
    isGiven(argument) ? worksheetNumberArgument(engine, argument) : 0;
  const first = ordinal(args[1]);
  const second = args.length === 3 ? ordinal(args[2]) : undefined;
  const part = indexedPart("area" in source ? source.area : singleCell, first, second);
  return "area" in source ? handedValues(source.area.part(part).results) : source.value;
});

function cellsOrValue(
  engine: FunctionEngine,
  argument: Argument,
): { area: ReferenceData } | { value: FormulaValue } {
  try {
    return { area: engine.referenceData(argument) };
  } catch (failure) {
    passSignals(failure);
    return { value: singleValue(engine.evalArg(argument)) };
  }
}
