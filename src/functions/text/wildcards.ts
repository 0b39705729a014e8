// Tells whether whole values match a pattern, whatever their letter case. COUNTIF and
// its relatives test cells with it, XLOOKUP and XMATCH the entries of their lists.
// SEARCH, VLOOKUP and MATCH have rules of their own.

import type { CalculationBudget } from "../../formula/calculation-budget";
import type { FormulaValue } from "../../formula/types";
import { textKey } from "../../formula/values/value-order";
import { matchesOne, type WildcardToken, wildcardTokens } from "./wildcard-tokens";

/** Numbers and booleans match by their text. Each test costs (characters + 1) × (tokens + 1). */
export function worksheetWildcard(
  pattern: FormulaValue,
  budget?: CalculationBudget,
): (value: FormulaValue) => boolean {
  const tokens = wildcardTokens(comparedCharacters(pattern), "literal");
  return (value) => {
    const characters = comparedCharacters(value);
    for (let step = 0; step <= characters.length; step++) budget?.charge(tokens.length + 1);
    return matchesAll(tokens, characters);
  };
}

function comparedCharacters(value: FormulaValue): string[] {
  return [...textKey(String(value))];
}

/** Only the last run may have to take up more: an earlier one gains nothing by it. */
export function matchesAll(
  tokens: readonly WildcardToken[],
  characters: readonly string[],
  onStep?: () => void,
): boolean {
  let at = 0;
  let token = 0;
  let run: { token: number; end: number } | undefined;
  while (at < characters.length) {
    onStep?.();
    const next = tokens[token];
    if (next === "any run") run = { token: token++, end: at };
    else if (next && matchesOne(next, characters[at]!)) {
      token++;
      at++;
    } else if (run) {
      token = run.token + 1;
      at = ++run.end;
    } else return false;
  }
  return token === tokens.length || (token === tokens.length - 1 && tokens[token] === "any run");
}
