// Where the levels of a data bar, colour scale or icon set begin, worked out from
// the numbers in the rule's range.

import { addresses } from "../../formula/cell-area";
import { dataRange } from "../../formula/cell-address";
import type { VisualRule, VisualThreshold } from "../model/data-rules";
import type { WorksheetCell, WorksheetModel } from "../model/workbook-model";
import { numericReading } from "../rules/comparison";
import { visualThresholds } from "../rules/thresholds";
import type { CellEvaluator } from "./formula-rule";

type LimitsOfRules = WeakMap<VisualRule, number[]>;

/**
 * Limits belong to a worksheet record, which never changes. A formula may read other
 * worksheets, though, so limits over formulas also belong to their evaluator: use one
 * evaluator for as long as the model stays the same.
 */
const plainLimits = new WeakMap<WorksheetModel, LimitsOfRules>();
const calculatedLimits = new WeakMap<CellEvaluator, WeakMap<WorksheetModel, LimitsOfRules>>();

/** One number for each threshold of the rule, in their order. */
export function limitsFor(
  sheet: WorksheetModel,
  rule: VisualRule,
  evaluate?: CellEvaluator,
): number[] {
  const known =
    plainLimits.get(sheet)?.get(rule) ??
    (evaluate && calculatedLimits.get(evaluate)?.get(sheet)?.get(rule));
  if (known) return known;

  const { numbers, calculated } = numbersInRange(sheet, rule.ref, evaluate);
  const limits = visualThresholds(rule).map((threshold) => limitOf(threshold, numbers));
  if (!calculated) entry(plainLimits, sheet, newLimits).set(rule, limits);
  else if (evaluate) {
    const ofEvaluator = entry(calculatedLimits, evaluate, () => new WeakMap());
    entry(ofEvaluator, sheet, newLimits).set(rule, limits);
  }
  return limits;
}

const newLimits = (): LimitsOfRules => new WeakMap();

function entry<Key extends WeakKey, Value>(
  map: WeakMap<Key, Value>,
  key: Key,
  create: () => Value,
) {
  const value = map.get(key) ?? create();
  map.set(key, value);
  return value;
}

function numbersInRange(sheet: WorksheetModel, ref: string, evaluate?: CellEvaluator) {
  const numbers: number[] = [];
  let calculated = false;
  for (const address of addresses(dataRange(ref))) {
    const cell = sheet.cells[address];
    if (!cell) continue;
    if (cell.formula) calculated = true;
    const value = cell.formula ? evaluate?.(cell.formula, address) : cell.value;
    const number = visualNumber(value, cell);
    if (number !== undefined) numbers.push(number);
  }
  numbers.sort((a, b) => a - b);
  return { numbers, calculated };
}

/** The number by which visual rules rank a cell. A text that only looks like one has none. */
export function visualNumber(value: unknown, cell?: WorksheetCell): number | undefined {
  if (typeof value !== "number" && cell?.type === "text") return undefined;
  return numericReading(value);
}

function limitOf({ type, value = 0 }: VisualThreshold, sorted: number[]): number {
  const lowest = sorted[0] ?? 0;
  const highest = sorted[sorted.length - 1] ?? 0;
  switch (type) {
    case "min":
      return lowest;
    case "max":
      return highest;
    case "num":
      return value;
    case "percent":
      return lowest + ((highest - lowest) * value) / 100;
    case "percentile":
      return percentile(sorted, value);
  }
}

/** Between two ranks, the value lies between theirs. */
function percentile(sorted: number[], percent: number): number {
  if (sorted.length === 0) return 0;
  const position = ((sorted.length - 1) * percent) / 100;
  const below = sorted[Math.floor(position)];
  const above = sorted[Math.ceil(position)];
  return below + (above - below) * (position - Math.floor(position));
}
