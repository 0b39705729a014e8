// Tells whether whole values match a pattern, whatever their letter case: for COUNTIF and its
// relatives, MATCH, VLOOKUP, XLOOKUP and XMATCH. SEARCH has rules of its own.
//
// Formulas beside a list each look for a pattern of their own in all of it. So the texts of the
// list are joined once, and the longest piece of the pattern is sought in all of them together.

import type { CalculationBudget } from "../../formula/calculation-budget";
import type { CellList, FormulaValue, FunctionEngine, OperandResult } from "../../formula/types";
import { textKey } from "../../formula/values/value-order";
import { countUpTo } from "../arguments/in-order";
import { ofStretches } from "../arguments/stretches";
import { matchesOne, type WildcardToken, wildcardTokens } from "./wildcard-tokens";

export function isPattern(value: FormulaValue): boolean {
  return typeof value === "string" && /[*?~]/.test(value);
}

/** `isEscaped` tells before which characters a "~" doesn't stand for itself. */
export function patternTokens(
  pattern: FormulaValue,
  isEscaped?: (character: string) => boolean,
): WildcardToken[] {
  return wildcardTokens([...comparedText(pattern)], "literal", isEscaped);
}

/** Numbers and booleans match by their text. */
export function worksheetWildcard(
  pattern: FormulaValue,
  budget?: CalculationBudget,
): (value: FormulaValue) => boolean {
  const tokens = patternTokens(pattern);
  return (value) => matchesAll(tokens, comparedText(value), budget);
}

function comparedText(value: FormulaValue): string {
  return textKey(String(value));
}

/** Only the last run may have to take up more: an earlier one gains nothing by it. */
function matchesAll(
  tokens: readonly WildcardToken[],
  text: string,
  budget: CalculationBudget | undefined,
): boolean {
  const characters = [...text];
  budget?.chargeSteps((characters.length + 1) * (tokens.length + 1));
  let at = 0;
  let token = 0;
  let run: { token: number; end: number } | undefined;
  while (at < characters.length) {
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

const charactersInStep = 16; // where nothing is found
const stepsForText = 8; // where something is

/** Stands around each text. Compared texts hold no capital letter. */
const edge = "T";

type JoinedTexts = {
  text: string;
  places: number[]; // of the cells
  starts: number[]; // of their texts, each with the edge before it, and of the last edge
};

function joinedTexts(
  { calculationBudget }: FunctionEngine,
  { items }: CellList,
  from: number,
  end: number,
): JoinedTexts {
  calculationBudget.chargeSteps((end - from) * stepsForText);
  const texts: string[] = [];
  const places: number[] = [];
  const starts = [0];
  for (let place = from; place < end; place++) {
    const { value, blank } = items[place]!;
    if (value === undefined || blank) continue;
    const text = comparedText(value);
    texts.push(text);
    places.push(place);
    starts.push(starts.at(-1)! + edge.length + text.length);
  }
  return { text: edge + texts.map((text) => text + edge).join(""), places, starts };
}

/** What is sought of a pattern, and whether a text matches wherever that is found. */
function longestPiece(tokens: readonly WildcardToken[]): { sought: string; isEnough: boolean } {
  const pieces = [edge];
  for (const token of tokens)
    if (typeof token === "object") pieces.push(pieces.pop()! + token.literal);
    else pieces.push("");
  pieces.push(pieces.pop()! + edge);
  const telling = pieces.filter((piece) => piece !== "" && piece !== edge);
  const sought = telling.reduce((one, other) => (other.length > one.length ? other : one), "");
  return { sought: sought || edge, isEnough: telling.length <= 1 && !tokens.includes("any one") };
}

/** The places of the cells that match and are accepted, the first or all of them. */
export function placesMatching(
  engine: FunctionEngine,
  list: CellList,
  tokens: readonly WildcardToken[],
  accepts: (item: OperandResult) => boolean,
  most = Infinity,
): number[] {
  const { calculationBudget: budget } = engine;
  const { sought, isEnough } = longestPiece(tokens);
  const found: number[] = [];
  const stretches = ofStretches(engine, list, "joined texts", (from, end) =>
    joinedTexts(engine, list, from, end),
  );
  for (const { text, places, starts } of stretches) {
    let entry = 0; // the next one
    let hits = 0;
    while (entry < places.length && found.length < most) {
      const at = text.indexOf(sought, starts[entry]);
      if (at < 0) break;
      hits++;
      entry = countUpTo(starts, at);
      const place = places[entry - 1]!;
      if (!accepts(list.items[place]!)) continue;
      const matches =
        isEnough || matchesAll(tokens, text.slice(starts[entry - 1]! + 1, starts[entry]), budget);
      if (matches) found.push(place);
    }
    const passed = found.length < most ? text.length : starts[entry]!;
    budget.chargeSteps(passed / charactersInStep + hits * stepsForText);
    if (found.length === most) break;
  }
  return found;
}
