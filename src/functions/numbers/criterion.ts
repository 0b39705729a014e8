// What COUNTIF and its relatives look for, such as 5, ">=5", "<>" or "b*". Looking for
// "5" finds the number and the text, but only numbers can be above or below it. Cells hold
// typed amounts and days as numbers, which conditions such as ">50%" find as well.

import type { CalculationBudget } from "../../formula/calculation-budget";
import type {
  Argument,
  CellList,
  ComparisonSign,
  FormulaValue,
  FunctionEngine,
  OperandResult,
  ScalarValue,
} from "../../formula/types";
import { worksheetErrorCode } from "../../formula/values/worksheet-error-codes";
import { failWith } from "../../formula/values/worksheet-errors";
import { isSameNumber } from "../../formula/values/same-number";
import { holdsFor, orderOfKind, textKey } from "../../formula/values/value-order";
import { decimalNumber, singleValue } from "../../formula/values/worksheet-values";
import { isLogicalText } from "../arguments/logical";
import { worksheetScalarOperand } from "../arguments/operands";
import { type Limit, numbers, type Scale, stepsToCompare, texts } from "../arguments/sorted-cells";
import { placesOf } from "../lookup/value-places";
import { isPattern, patternTokens, placesMatching, worksheetWildcard } from "../text/wildcards";
import { writtenNumber } from "../text/written-values";

/** Whether the cell at this place meets a condition. */
type PlaceTest = (place: number) => boolean;

export type Criterion = {
  key: string; // the same for criteria that say the same
  matches: PlaceTest;
  steps: number; // that a test takes
  /** The places of the cells that it matches, where it asks for a value itself. */
  places?: readonly number[] | undefined;
  /** For one that asks for what is above or below a limit. */
  range?: { scale: Scale; limit: Limit };
  /** The places that a pattern matches, in which all texts take part. */
  search?: () => readonly number[];
};

/** Reads a criterion for these cells from an argument. */
export function criterion(engine: FunctionEngine, cells: CellList, argument: Argument): Criterion {
  const { error, blank, value } = worksheetScalarOperand(engine, argument);
  if (error === "#REF!") failWith(error); // the cell with the condition was deleted
  const { sign, wanted } = condition(error ?? (blank ? 0 : value));
  const key = JSON.stringify([sign, wanted]);
  const number = typeof wanted === "string" ? numberIn(wanted, engine.date1904) : undefined;
  if (isOrder(sign)) return { key, ...rangeOf(cells, sign, number ?? wanted) };

  const steps = stepsForValue;
  const meanings = number === undefined ? [wanted] : [wanted, number];
  const tests = meanings.map((meaning) => equalityTest(meaning, cells, engine.calculationBudget));
  if (sign === "<>") return { key, steps, matches: (place) => !tests.some((is) => is(place)) };
  const matches: PlaceTest = (place) =>
    tests.some((is, at) => is(place) || readsAs(cells.items[place]!, meanings[at]!));
  if (wanted === "" || isErrorName(wanted)) return { key, steps, matches };
  if (!isPattern(wanted)) return { key, steps, matches, places: placesOfAll(cells, meanings) };
  const search = () => placesMatching(engine, cells, patternTokens(wanted), isText);
  return { key, steps, matches, search };
}

const stepsForValue = 2;

/** Only numbers and texts have an order, each among their own. */
function rangeOf(
  cells: CellList,
  sign: ComparisonSign,
  limit: ScalarValue,
): Pick<Criterion, "matches" | "steps" | "range"> {
  if (typeof limit === "boolean" || limit === "" || isErrorName(limit))
    return { matches: () => false, steps: 1 };
  const scale = typeof limit === "number" ? numbers : texts;
  const keys = scale.keysOf(cells);
  const matches: PlaceTest = (place) => {
    const key = keys[place];
    return key !== undefined && holdsFor[sign](orderOfKind(key, limit));
  };
  return { matches, steps: stepsToCompare(limit), range: { scale, limit: { sign, limit } } };
}

function placesOfAll(cells: CellList, values: readonly ScalarValue[]): readonly number[] {
  const all = values.map((value) => placesOf(cells, value));
  return all.length === 1 ? all[0]! : all.flat().sort((one, other) => one - other);
}

function isOrder(sign: ComparisonSign): boolean {
  return sign !== "=" && sign !== "<>";
}

/** Written the American way in every country, so that a formula finds the same everywhere. */
function numberIn(text: string, date1904: boolean): number | undefined {
  const written = writtenNumber(text, date1904);
  return written && Number(written.value);
}

type Condition = { sign: ComparisonSign; wanted: ScalarValue };

const signed = /^(<=|>=|<>|=|<|>)?(.*)$/s;

function condition(written: FormulaValue): Condition {
  const value = singleValue(written);
  if (typeof value !== "string") return { sign: "=", wanted: value };
  const [, sign = "=", text] = signed.exec(value)!;
  return { sign: sign as ComparisonSign, wanted: decimalNumber(text!) ?? logicalOrText(text!) };
}

function logicalOrText(text: string): boolean | string {
  const upper = text.toUpperCase();
  if (isLogicalText(text)) return upper === "TRUE";
  return isErrorName(upper) ? upper : text;
}

/** Those that can be looked for. "#CALC!" is an ordinary text here. */
function isErrorName(text: ScalarValue): boolean {
  return worksheetErrorCode(String(text)) !== undefined;
}

/** Tells the cells that hold the value itself. All others are unequal to it. */
function equalityTest(wanted: ScalarValue, cells: CellList, budget: CalculationBudget): PlaceTest {
  const { items } = cells;
  if (wanted === "") return (place) => items[place]!.blank;
  if (isErrorName(wanted)) return (place) => items[place]!.error === wanted;
  if (typeof wanted === "number") return (place) => isNumber(items[place]!.value, wanted);
  if (typeof wanted === "boolean") return (place) => items[place]!.value === wanted;
  if (!isPattern(wanted)) {
    const keys = texts.keysOf(cells);
    const key = textKey(wanted);
    return (place) => keys[place] === key;
  }
  const matches = worksheetWildcard(wanted, budget);
  return (place) => isText(items[place]!) && matches(items[place]!.value!);
}

function isText({ value, blank }: OperandResult): boolean {
  return typeof value === "string" && !blank;
}

/** An empty text reads as a blank cell, and a text of digits as their number. */
function readsAs({ value }: OperandResult, wanted: ScalarValue): boolean {
  if (typeof value !== "string") return false;
  return typeof wanted === "number"
    ? isNumber(decimalNumber(value), wanted)
    : wanted === "" && !value;
}

function isNumber(value: ScalarValue | undefined, wanted: number): boolean {
  return typeof value === "number" && isSameNumber(value, wanted);
}
