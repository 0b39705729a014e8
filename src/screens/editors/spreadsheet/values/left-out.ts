// What a formula leaves out although people would take it for a part of the result.

import { type FormulaPlace, readableTree } from "./formula-place";
import { leftOutNumbersReason } from "./left-out-numbers";
import { leftOutTextsReason } from "./left-out-texts";

/** One sentence; the empty text for a formula that leaves out nothing. */
export function leftOutReason(place: FormulaPlace, formula: string): string {
  const tree = readableTree(formula);
  return tree ? leftOutTextsReason(place, tree) || leftOutNumbersReason(place, tree) : "";
}
