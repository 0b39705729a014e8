// SEARCH: finds the first place in a text where a pattern with wildcards begins.

import type { CalculationBudget } from "../../formula/calculation-budget";
import { failWith } from "../../formula/values/worksheet-errors";
import { searchFold } from "./letter-case";
import { matchesOne, type WildcardToken, wildcardTokens } from "./wildcard-tokens";

/**
 * For each count of tokens, where the first partial match began that has passed so
 * many of them; infinite where there is none.
 */
type Beginnings = number[];

/** Positions count code units from 1. Each one examined costs as much as the pattern is long. */
export function search(
  pattern: string,
  text: string,
  start: number,
  budget: CalculationBudget,
): number {
  const tokens = wildcardTokens(searchFold(pattern).split(""), "dropped");
  if (tokens.length === 0) return start;

  const folded = searchFold(text);
  let beginnings: Beginnings = new Array<number>(tokens.length + 1).fill(Infinity);
  for (let at = start - 1; at < folded.length; at++) {
    budget.charge(tokens.length + 1);
    beginnings[0] = Math.min(beginnings[0]!, at);
    passEmptyRuns(tokens, beginnings);
    if (beginnings[tokens.length]! < Infinity) break;
    beginnings = afterCharacter(tokens, beginnings, folded[at]!);
    passEmptyRuns(tokens, beginnings);
    if (beginnings[tokens.length]! < Infinity) break;
  }
  const found = beginnings[tokens.length]!;
  return found < Infinity ? found + 1 : failWith("#VALUE!");
}

function passEmptyRuns(tokens: readonly WildcardToken[], beginnings: Beginnings): void {
  tokens.forEach((token, passed) => {
    if (token === "any run")
      beginnings[passed + 1] = Math.min(beginnings[passed + 1]!, beginnings[passed]!);
  });
}

function afterCharacter(
  tokens: readonly WildcardToken[],
  beginnings: Beginnings,
  character: string,
): Beginnings {
  const after: Beginnings = new Array<number>(tokens.length + 1).fill(Infinity);
  tokens.forEach((token, passed) => {
    if (token === "any run") after[passed] = Math.min(after[passed]!, beginnings[passed]!);
    else if (matchesOne(token, character)) after[passed + 1] = beginnings[passed]!;
  });
  return after;
}
