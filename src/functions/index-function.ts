// INDEX, which gives values here. Where its cells matter, references read them.

import { passSignals } from "../formula/calculation-signals";
import type { FunctionEngine, FunctionFamily, ReferenceData } from "../formula/types";
import { indexReferenceSelection } from "./index-selection";
import { handedValues, worksheetNumberArgument } from "./operands";
import { failWith } from "./worksheet-errors";

export const indexFunction: FunctionFamily = (engine, name, args) => {
  if (name !== "INDEX") return { handled: false };
  if (args.length !== 2 && args.length !== 3) failWith("#VALUE!");
  const { start, end, results } = indexedArea(engine, args[0]!);
  const ordinal = (text = "") => (text.trim() === "" ? 0 : worksheetNumberArgument(engine, text));
  const { contains } = indexReferenceSelection(
    end.row - start.row + 1,
    end.col - start.col + 1,
    ordinal(args[1]),
    ordinal(args[2]),
    args.length === 3,
  );
  const chosen = results.filter((_, position) => contains(position));
  return { handled: true, value: handedValues(chosen) };
};

/** The cells of a reference; anything else is an area of one value. */
function indexedArea(engine: FunctionEngine, text: string): ReferenceData {
  try {
    return engine.referenceData(text);
  } catch (failure) {
    passSignals(failure);
    const corner = { row: 0, col: 0 };
    const value = engine.evalArg(text);
    return { start: corner, end: corner, results: [{ value, blank: false, reference: false }] };
  }
}
