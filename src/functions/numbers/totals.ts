// What SUM and its relatives gather as they go through cells. A running total goes on from the
// one above it.

import type { CellList, OperandResult } from "../../formula/types";
import { Sum } from "../../formula/values/sums";
import type { WorksheetError } from "../../formula/values/worksheet-errors";
import { decimalNumber } from "../../formula/values/worksheet-values";
import { alongCells } from "../arguments/along-cells";

export class Totals {
  numbers = 0; // how many
  filled = 0; // items that are no blank cells
  blanks = 0; // blank, or holding the empty text
  product = 1;
  smallest = Infinity;
  largest = -Infinity;
  /** The first of the cells, or "#VALUE!" for a text in the formula that is no number. */
  error: WorksheetError | undefined;

  constructor(readonly sum = new Sum()) {}

  /** Of what isn't a number, only booleans and texts that the formula itself holds count. */
  add({ error, value, blank, reference }: OperandResult): void {
    if (error) this.error ??= error;
    else if (blank || value === "") this.blanks++;
    if (blank && reference) return;
    this.filled++;
    if (error) return;
    const number = reference ? value : writtenNumber(value);
    if (typeof number === "number") this.#addNumber(number);
    else if (!reference) this.error ??= "#VALUE!";
  }

  #addNumber(number: number): void {
    this.numbers++;
    this.sum.add(number);
    this.product *= number;
    if (number < this.smallest) this.smallest = number + 0;
    if (number > this.largest) this.largest = number + 0;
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
    return copy;
  }
}

function writtenNumber(value: OperandResult["value"]): number | undefined {
  return typeof value === "string" ? decimalNumber(value) : Number(value);
}

const betweenCopies = 32; // cells

/** The totals of all cells so far, and copies on the way there. */
const totalsAlong = alongCells(
  () => ({ count: 0, latest: new Totals(), copies: [] as Totals[] }),
  (state, item) => {
    if (state.count++ % betweenCopies === 0) state.copies.push(state.latest.copy());
    state.latest.add(item);
  },
);

/** The totals of a list, for the caller to go on with. */
export function totalsOf(list: CellList): Totals {
  if (list.id === undefined) return goOn(new Totals(), list);
  const { count, latest, copies } = totalsAlong(list);
  if (count === list.count) return latest.copy();
  const before = Math.floor(list.count / betweenCopies);
  return goOn(copies[before]!.copy(), list, before * betweenCopies);
}

function goOn(totals: Totals, { items, count }: CellList, from = 0): Totals {
  for (let place = from; place < count; place++) totals.add(items[place]!);
  return totals;
}

type Items = readonly OperandResult[];

/** By the cells that were asked, the numbers beside them, and the question. */
const foundTotals = new WeakMap<Items, WeakMap<Items, Map<string, Totals[]>>>();

/**
 * The totals of the numbers at the places where the cells answer a question. Asked of a longer
 * list, it finds the same places and others behind them, and its totals go on: so does the
 * balance of each account.
 */
export function totalsAt(
  numbers: CellList,
  { places, question }: { places: ArrayLike<number>; question: string },
  asked: CellList,
): Totals {
  const beside = known(foundTotals, asked.items, () => new WeakMap<Items, Map<string, Totals[]>>());
  const questions = known(beside, numbers.items, () => new Map<string, Totals[]>());
  const totals = known(questions, question, () => [new Totals()]); // of so many places
  while (totals.length <= places.length) {
    const next = totals.at(-1)!.copy();
    next.add(numbers.items[places[totals.length - 1]!]!);
    totals.push(next);
  }
  return totals[places.length]!;
}

/** Made when it is first asked for. */
function known<Key, Value>(
  values: { get(key: Key): Value | undefined; set(key: Key, value: Value): unknown },
  key: Key,
  make: () => Value,
): Value {
  let value = values.get(key);
  if (value === undefined) values.set(key, (value = make()));
  return value;
}
