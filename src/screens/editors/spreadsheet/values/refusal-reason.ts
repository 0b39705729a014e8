// Why a formula can't be calculated, wherever people look at it: beside its cell's formula,
// in what is read aloud, and where a formula is tried out.

import type { WorksheetEngine } from "../../../../formula/types";

/** Empty for every formula that has a value or an error that speaks for itself. */
export function refusalReason(engine: WorksheetEngine, formula: string, address: string): string {
  if (!String(engine.evaluate(formula, address)).startsWith("#")) return "";
  return engine.evaluateResult(formula, address).refusal?.reason ?? "";
}
