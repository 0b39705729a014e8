// What a formula that failed gives: a worksheet error, which speaks for itself, or "#ERROR!"
// with the sentence that tells why.

import { passSignals } from "../formula/calculation-signals";
import { Refusal, unreadableFormula, wholeLines } from "../formula/refusal";
import type { EvaluationResult } from "../formula/types";
import { failureText, isWorksheetErrorText } from "../formula/values/worksheet-errors";

export function failedFormula(failure: unknown, formula: string): EvaluationResult {
  if (failure instanceof Refusal) return refused(failure);
  passSignals(failure);
  const error = failureText(failure);
  if (isWorksheetErrorText(error)) return { value: error, error: true };
  const hasWholeLines = lockedLines.test(formula.replace(quoted, ""));
  return refused(new Refusal(hasWholeLines ? wholeLines : unreadableFormula));
}

export function refused(refusal: Refusal): EvaluationResult {
  return { value: refusal.message, error: true, refusal };
}

const quoted = /"[^"]*"|'[^']*'/g;

/** Columns and rows such as $A:$B or 2:$3, which are no expression at all. */
const lockedLines = /\$[A-Z]{1,3}:|:\$[A-Z]{1,3}(?!\$?\d)|\$\d+:|:\$\d/i;
