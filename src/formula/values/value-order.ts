// The order of numbers and of texts: below, at or above 0 as the first is less than, equal to or
// greater than the second. Formulas, conditions and lookups have it in common.

import type { ComparisonSign, ScalarValue } from "../types";
import { isSameNumber } from "./same-number";

/** Of two values of one kind: numbers, texts, or TRUE and FALSE. */
export function orderOfKind(one: ScalarValue, other: ScalarValue): number {
  if (typeof one === "string") return textOrder(one, String(other));
  return numberOrder(Number(one), Number(other));
}

export function numberOrder(one: number, other: number): number {
  return isSameNumber(one, other) ? 0 : one - other;
}

/**
 * The same for equal texts, which differ in nothing but letter case. Greek has two small letters
 * for its Σ. Holds no capital letter.
 */
export function textKey(text: string): string {
  const small = text.toLowerCase();
  return small.includes("ς") ? small.replaceAll("ς", "σ") : small;
}

/**
 * The same on every computer, or a formula would change its value with the language: Ä stands
 * behind Z. Letter case doesn't matter. Digits are characters: "10" stands before "9".
 */
export function textOrder(one: string, other: string): number {
  const [first, second] = [textKey(one), textKey(other)];
  if (first === second) return 0;
  return first < second ? -1 : 1;
}

/** Whether a comparison holds for two values of this order. */
export const holdsFor: Readonly<Record<ComparisonSign, (order: number) => boolean>> = {
  "=": (order) => order === 0,
  "<>": (order) => order !== 0,
  "<": (order) => order < 0,
  ">": (order) => order > 0,
  "<=": (order) => order <= 0,
  ">=": (order) => order >= 0,
};
