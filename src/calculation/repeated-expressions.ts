// A comparison looks at its operands twice: at the value, and at whether it came from
// a blank cell. Where comparisons stand within each other, that doubles with every
// level, so what a formula has calculated once is remembered. It is charged every time.

import type { CalculationBudget } from "../formula/calculation-budget";
import { passSignals } from "../formula/calculation-signals";
import type { FormulaValue } from "../formula/types";
import type { CalculationOrder } from "./calculation-order";

/** What came of an expression, and what it added to the counts of its formula. */
type Outcome = ({ value: FormulaValue } | { failure: unknown }) & {
  work: number;
  text: number;
  nameVisits: number;
};

export type Outcomes = Map<string, Outcome>;

const mostOutcomes = 1_000;

export function rememberedValue(
  order: CalculationOrder,
  budget: CalculationBudget,
  outcomes: Outcomes,
  key: string,
  evaluate: () => FormulaValue,
): FormulaValue {
  const { run } = order;
  const known = outcomes.get(key);
  if (known) {
    budget.charge(known.work);
    budget.charge(known.text, "text");
    run.nameVisits += known.nameVisits;
    if ("failure" in known) throw known.failure;
    return known.value;
  }

  const { work, text: characters } = order.unsettled();
  const { nameVisits } = run;
  const remember = (result: { value: FormulaValue } | { failure: unknown }) => {
    if (run.isVolatile || outcomes.size >= mostOutcomes) return;
    const charges = order.unsettled();
    outcomes.set(key, {
      ...result,
      work: charges.work - work,
      text: charges.text - characters,
      nameVisits: run.nameVisits - nameVisits,
    });
  };
  let value: FormulaValue;
  try {
    value = evaluate();
  } catch (failure) {
    passSignals(failure);
    remember({ failure });
    throw failure;
  }
  remember({ value });
  return value;
}
