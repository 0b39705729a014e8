// Finds a key in a row or column, as VLOOKUP, HLOOKUP and MATCH do. A key only meets
// values of its own kind: the number 5 never finds the text "5".

import type { CalculationBudget } from "../../formula/calculation-budget";
import type {
  Argument,
  FormulaValue,
  FunctionEngine,
  OperandResult,
  ScalarValue,
} from "../../formula/types";
import { failWith } from "../../formula/values/worksheet-errors";
import { worksheetOperandRows } from "../arguments/operands";
import { wildcardTokens } from "../text/wildcard-tokens";
import { matchesAll } from "../text/wildcards";

/** In an unordered line only equal entries are found. */
export type LineOrder = "none" | "ascending" | "descending";

/** The items of a list. One that can't be read is no list with an error in it. */
export function listItems(engine: FunctionEngine, argument: Argument): OperandResult[] {
  const items = worksheetOperandRows(engine, argument);
  for (const { error, reference } of items) if (error && !reference) failWith(error);
  return items;
}

/** What a key may meet: neither errors nor blank cells. */
export function entriesOf(items: readonly OperandResult[]): (FormulaValue | undefined)[] {
  return items.map(({ error, blank, value }) => (error || blank ? undefined : value));
}

/**
 * The place of the entry, counted from 0. Entries that are undefined are passed over.
 * Where a budget is given, it is charged for each entry and step.
 */
export function lookupPlace(
  key: ScalarValue,
  line: readonly (FormulaValue | undefined)[],
  order: LineOrder,
  budget?: CalculationBudget,
): number | undefined {
  return order === "none" ? equalPlace(key, line, budget) : nearestPlace(key, line, order, budget);
}

function equalPlace(
  key: ScalarValue,
  line: readonly (FormulaValue | undefined)[],
  budget?: CalculationBudget,
): number | undefined {
  const isFound = equalityTest(key, budget);
  const place = line.findIndex((entry) => {
    budget?.charge();
    return isFound(entry);
  });
  return place < 0 ? undefined : place;
}

/** Texts match whole and whatever their letter case, with the wildcards of the key. */
function equalityTest(key: ScalarValue, budget?: CalculationBudget) {
  if (typeof key !== "string") return (entry: FormulaValue | undefined) => entry === key;
  const tokens = wildcardTokens([...key.toLowerCase()], "literal", isEscaped);
  budget?.charge(tokens.length);
  const onStep = budget && (() => budget.charge());
  return (entry: FormulaValue | undefined) =>
    typeof entry === "string" && matchesAll(tokens, [...entry.toLowerCase()], onStep);
}

function isEscaped(character: string): boolean {
  return character === "~" || character === "*" || character === "?";
}

/**
 * The last of the equal entries, or else the nearest before the key. The line is
 * searched by halves, as if it were in order.
 */
function nearestPlace(
  key: ScalarValue,
  line: readonly (FormulaValue | undefined)[],
  order: "ascending" | "descending",
  budget?: CalculationBudget,
): number | undefined {
  const wanted = comparable(key);
  const entries: { place: number; value: ScalarValue }[] = [];
  for (const [place, value] of line.entries()) {
    budget?.charge();
    if (typeof value === typeof key)
      entries.push({ place, value: comparable(value as ScalarValue) });
  }

  let nearest: number | undefined;
  let low = 0;
  let high = entries.length;
  while (low < high) {
    budget?.charge();
    let middle = (low + high) >> 1;
    const { place, value } = entries[middle]!;
    if (value === wanted) {
      for (; entries[middle + 1]?.value === wanted; middle++) budget?.charge();
      return entries[middle]!.place;
    }
    if (order === "ascending" ? value < wanted : value > wanted) {
      nearest = place;
      low = middle + 1;
    } else high = middle;
  }
  return nearest;
}

function comparable(value: ScalarValue): ScalarValue {
  return typeof value === "string" ? value.toLowerCase() : value;
}
