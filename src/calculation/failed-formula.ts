// What a formula that failed gives: an error which speaks for itself, or one with the sentence
// that tells why.

import { passSignals } from "../formula/calculation-signals";
import { Refusal } from "../formula/refusal";
import type { EvaluationResult } from "../formula/types";
import { failureText, isWorksheetErrorText } from "../formula/values/worksheet-errors";

export function failedFormula(failure: unknown): EvaluationResult {
  if (failure instanceof Refusal) return refused(failure);
  passSignals(failure);
  const error = failureText(failure);
  if (isWorksheetErrorText(error)) return { value: error, error: true };
  return refused(new Refusal(error));
}

export function refused(refusal: Refusal): EvaluationResult {
  return { value: refusal.message, error: true, refusal };
}
