// What COUNTIF and its relatives look for, such as 5, ">=5", "<>" or "b*". Looking for
// "5" finds the number and the text, but only numbers can be above or below it.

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
import { holdsFor, numberOrder, textKey, textOrder } from "../../formula/values/value-order";
import { decimalNumber, singleValue } from "../../formula/values/worksheet-values";
import { refuse, unclearDate } from "../../formula/refusal";
import { isLogicalText } from "../arguments/logical";
import { chargeSorting, countFirst } from "../arguments/in-order";
import { worksheetScalarOperand } from "../arguments/operands";
import { placesOf } from "../lookup/value-places";
import { worksheetWildcard } from "../text/wildcards";
import { writtenNumber, writtenValue } from "../text/written-values";
import { totalsOf } from "./totals";

type CellTest = (cell: OperandResult) => boolean;

export type Criterion = {
  key: string; // the same for criteria that say the same
  matches: CellTest;
  /** The places of the cells that it matches, where it asks for a value itself. */
  places: readonly number[] | undefined;
  /** The same where that takes no look at each cell. Limits have theirs from one end on. */
  found: (() => FoundPlaces) | undefined;
};

/** The question is the same for those of which one has the places of the other and more. */
type FoundPlaces = { places: ArrayLike<number>; question: string };

/** Reads a criterion for these cells from an argument. Each cell that it tests is charged. */
export function criterion(engine: FunctionEngine, cells: CellList, argument: Argument): Criterion {
  const { calculationBudget } = engine;
  const { error, blank, value } = worksheetScalarOperand(engine, argument);
  // Its cell was deleted. Whoever looks for such errors asks for the text "#REF!".
  if (error === "#REF!") failWith(error);
  const { sign, wanted } = condition(error ?? (blank ? 0 : value));
  const number = typeof wanted === "string" ? meantNumber(engine, cells, sign, wanted) : undefined;
  const meanings = number === undefined ? [wanted] : isOrder(sign) ? [number] : [wanted, number];
  const tests = meanings.map((meaning) => cellTest(sign, meaning, calculationBudget));
  if (number !== undefined && isOrder(sign))
    tests.push(({ value }) => {
      const written = typeof value === "string" ? writtenValue(value) : undefined;
      const meant = written && writtenNumber(written, engine.date1904);
      return meant !== undefined && holdsFor[sign](numberOrder(meant, number));
    });
  const isPlain = wanted !== "" && !isErrorName(wanted) && !isPattern(wanted);
  const places = sign === "=" && isPlain ? placesOfAll(cells, meanings) : undefined;
  const [limit] = meanings;
  const key = JSON.stringify([sign, wanted]);
  const foundInOrder =
    isOrder(sign) && typeof limit === "number" && number === undefined
      ? () => placesInOrder(engine, cells, sign, limit)
      : undefined;
  return {
    key,
    matches(cell) {
      calculationBudget.charge();
      return sign === "<>" ? tests.every((test) => test(cell)) : tests.some((test) => test(cell));
    },
    places,
    found: places ? () => ({ places, question: key }) : foundInOrder,
  };
}

/** The numbers below or above a limit, as a column of ranks or of balances asks for them in each row. */
function placesInOrder(
  engine: FunctionEngine,
  cells: CellList,
  sign: ComparisonSign,
  limit: number,
): FoundPlaces {
  const holds = holdsFor[sign];
  const isBelow = holds(-1);
  const numberAt = (place: number) => cells.items[place]!.value as number;
  const question = `from the ${isBelow ? "smallest" : "largest"} of ${cells.count}`;
  const sorted = engine.once([cells], question, () => {
    const places: number[] = [];
    for (let place = 0; place < cells.count; place++)
      if (typeof cells.items[place]!.value === "number") places.push(place);
    chargeSorting(places.length, engine);
    const direction = isBelow ? 1 : -1;
    return Int32Array.from(places).sort(
      (one, other) => direction * (numberAt(one) - numberAt(other)),
    );
  });
  const count = countFirst(sorted, (place) => holds(numberOrder(numberAt(place), limit)));
  return { places: sorted.subarray(0, count), question };
}

function placesOfAll(cells: CellList, values: readonly ScalarValue[]): readonly number[] {
  const all = values.map((value) => placesOf(cells, value));
  return all.length === 1 ? all[0]! : all.flat().sort((one, other) => one - other);
}

function isPattern(wanted: ScalarValue): boolean {
  return /[*?~]/.test(String(wanted));
}

function isOrder(sign: ComparisonSign): boolean {
  return sign !== "=" && sign !== "<>";
}

/** Cells hold an amount such as "5%" as the number or as the same text. */
function meantNumber(
  engine: FunctionEngine,
  cells: CellList,
  sign: ComparisonSign,
  wanted: string,
): number | undefined {
  const written = writtenValue(wanted);
  const isUnclear = written?.kind === "unclear date";
  if (isUnclear && (isOrder(sign) || totalsOf(cells).numbers > 0)) refuse(unclearDate);
  return written && writtenNumber(written, engine.date1904);
}

type Condition = { sign: ComparisonSign; wanted: ScalarValue };

const signed = /^(<=|>=|<>|=|<|>)?(.*)$/s;

export function condition(written: FormulaValue): Condition {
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

function cellTest(sign: ComparisonSign, wanted: ScalarValue, budget: CalculationBudget): CellTest {
  const holds = equalityTest(wanted, budget);
  switch (sign) {
    case "=":
      return (cell) => holds(cell) || readsAs(cell, wanted);
    case "<>":
      return (cell) => !holds(cell);
    default:
      return orderTest(sign, wanted);
  }
}

/** Tells the cells that hold the value itself. All others are unequal to it. */
function equalityTest(wanted: ScalarValue, budget: CalculationBudget): CellTest {
  if (wanted === "") return ({ blank }) => blank;
  if (isErrorName(wanted)) return ({ error }) => error === wanted;
  if (typeof wanted === "number") return ({ value }) => isNumber(value, wanted);
  if (typeof wanted === "boolean") return ({ value }) => value === wanted;
  if (!isPattern(wanted)) {
    const key = textKey(wanted);
    return (cell) => isText(cell) && textKey(String(cell.value)) === key;
  }
  const matches = worksheetWildcard(wanted, budget);
  return (cell) => isText(cell) && matches(cell.value!);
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

/** Only numbers and texts have an order, each among their own. */
function orderTest(sign: "<" | ">" | "<=" | ">=", wanted: ScalarValue): CellTest {
  const holds = holdsFor[sign];
  if (typeof wanted === "number")
    return ({ value }) => typeof value === "number" && holds(numberOrder(value, wanted));
  if (typeof wanted !== "string" || wanted === "" || isErrorName(wanted)) return () => false;
  return (cell) => isText(cell) && holds(textOrder(String(cell.value), wanted));
}
