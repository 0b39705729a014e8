// INDEX, which gives values here. Where its cells matter, references read them.

import { passSignals } from "../../formula/calculation-signals";
import { isGiven } from "../../formula/types";
import type { Argument, FunctionEngine, ReferenceData } from "../../formula/types";
import { singleValue } from "../../formula/values/worksheet-values";
import { handedValues, worksheetNumberArgument } from "../arguments/operands";
import { singleFunction } from "../function-family";
import { indexReferenceSelection } from "./index-selection";

export const indexFunction = singleFunction("INDEX", [2, 3], (engine, args) => {
  const { start, end, results } = indexedArea(engine, args[0]!);
  const ordinal = (node?: Argument) => (isGiven(node) ? worksheetNumberArgument(engine, node) : 0);
  const { contains } = indexReferenceSelection(
    end.row - start.row + 1,
    end.col - start.col + 1,
    ordinal(args[1]),
    ordinal(args[2]),
    args.length === 3,
  );
  const chosen = results.filter((_, position) => contains(position));
  return handedValues(chosen);
});

/** The cells of a reference; anything else is an area of one value. */
function indexedArea(engine: FunctionEngine, argument: Argument): ReferenceData {
  try {
    return engine.referenceData(argument);
  } catch (failure) {
    passSignals(failure);
    const corner = { row: 0, col: 0 };
    const value = singleValue(engine.evalArg(argument));
    return { start: corner, end: corner, results: [{ value, blank: false, reference: false }] };
  }
}
