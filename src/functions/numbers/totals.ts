// What SUM and its relatives gather as they go through cells. A running total goes on from the
// one above it.

import type { CellList, OperandResult } from "../../formula/types";
import { Sum } from "../../formula/values/sums";
import type { WorksheetError } from "../../formula/values/worksheet-errors";
import { decimalNumber } from "../../formula/values/worksheet-values";
import type { FoundPlaces } from "../arguments/sorted-cells";

export class Totals {
  numbers = 0; // how many
  filled = 0; // items that are no blank cells
  blanks = 0; // blank, or holding the empty text
  product = 1;
  smallest = Infinity;
  largest = -Infinity;
  /** The first of the cells, or "#VALUE!" for a text in the formula that is no number. */
  error: WorksheetError | undefined;
  lastError: WorksheetError | undefined;

  constructor(readonly sum = new Sum()) {}

  /** Of what isn't a number, only booleans and texts that the formula itself holds count. */
  add({ error, value, blank, reference }: OperandResult): void {
    if (error) this.#addError(error);
    else if (blank || value === "") this.blanks++;
    if (blank && reference) return;
    this.filled++;
    if (error) return;
    const number = reference ? value : writtenNumber(value);
    if (typeof number === "number") this.#addNumber(number);
    else if (!reference) this.#addError("#VALUE!");
  }

  #addError(error: WorksheetError): void {
    this.error ??= error;
    this.lastError = error;
  }

  #addNumber(number: number): void {
    this.numbers++;
    this.sum.add(number);
    this.product *= number;
    if (number < this.smallest) this.smallest = number + 0;
    if (number > this.largest) this.largest = number + 0;
  }

  /** Goes on with what was gathered elsewhere. */
  include(others: Totals): void {
    this.numbers += others.numbers;
    this.filled += others.filled;
    this.blanks += others.blanks;
    this.product *= others.product;
    this.smallest = Math.min(this.smallest, others.smallest);
    this.largest = Math.max(this.largest, others.largest);
    this.error ??= others.error;
    this.lastError = others.lastError ?? this.lastError;
    this.sum.include(others.sum);
  }

  copy(): Totals {
    const copy = new Totals(this.sum.copy());
    copy.numbers = this.numbers;
    copy.filled = this.filled;
    copy.blanks = this.blanks;
    copy.product = this.product;
    copy.smallest = this.smallest;
    copy.largest = this.largest;
    copy.error = this.error;
    copy.lastError = this.lastError;
    return copy;
  }
}

function writtenNumber(value: OperandResult["value"]): number | undefined {
  return typeof value === "string" ? decimalNumber(value) : Number(value);
}

export const stepsToAdd = 2;

const betweenCopies = 32; // cells

/** The totals of cells that come one after the other, up to any of them. */
class TotalsAlong {
  readonly #copies: Totals[] = []; // on the way
  readonly #latest = new Totals();
  #count = 0;

  /** For the caller to go on with. */
  upTo(count: number, itemAt: (at: number) => OperandResult): Totals {
    for (; this.#count < count; this.#count++) {
      if (this.#count % betweenCopies === 0) this.#copies.push(this.#latest.copy());
      this.#latest.add(itemAt(this.#count));
    }
    if (this.#count === count) return this.#latest.copy();
    const before = Math.floor(count / betweenCopies);
    const totals = this.#copies[before]!.copy();
    for (let at = before * betweenCopies; at < count; at++) totals.add(itemAt(at));
    return totals;
  }
}

type Items = readonly OperandResult[];

/** By the cells that were asked, the numbers beside them, and the question. */
const known = new WeakMap<Items, WeakMap<Items, Map<string, TotalsAlong>>>();

function totalsAlong(asked: Items, numbers: Items, question: string): TotalsAlong {
  let beside = known.get(asked);
  if (!beside) known.set(asked, (beside = new WeakMap()));
  let questions = beside.get(numbers);
  if (!questions) beside.set(numbers, (questions = new Map()));
  let totals = questions.get(question);
  if (!totals) questions.set(question, (totals = new TotalsAlong()));
  return totals;
}

/** The totals of a list, for the caller to go on with. */
export function totalsOf({ items, count, id }: CellList): Totals {
  const totals = id === undefined ? new TotalsAlong() : totalsAlong(items, items, "");
  return totals.upTo(count, (place) => items[place]!);
}

/**
 * The totals of the numbers beside cells that were found. Asked of a longer list, a question
 * finds the same places and others behind them, and its totals go on: so does the balance of
 * each account.
 */
export function totalsAt(
  { items }: CellList,
  { places, first, end, question }: FoundPlaces,
  asked: CellList,
): Totals {
  const itemAt = (at: number) => items[places[at]!]!;
  if (first === 0) return totalsAlong(asked.items, items, question).upTo(end, itemAt);
  if (end === places.length)
    return totalsAlong(asked.items, items, `${question} from the end`).upTo(end - first, (at) =>
      itemAt(end - 1 - at),
    );
  return new TotalsAlong().upTo(end - first, (at) => itemAt(first + at));
}
