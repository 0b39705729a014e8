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

/** The totals of cells that questions found among these items, up to each of them. */
type Found = { questions: Map<string, number>; totals: Map<number, Totals> };

const foundIn = new WeakMap<readonly OperandResult[], Found>();
const mostItems = 2 ** 20;

/**
 * The totals of the cells at some places. Asked of a longer list, a question finds the same
 * places and others behind them, and its totals go on: so does the balance of each account.
 */
export function totalsAt(list: CellList, places: readonly number[], question: string): Totals {
  const { items } = list;
  let found = foundIn.get(items);
  if (!found) foundIn.set(items, (found = { questions: new Map(), totals: new Map() }));
  const { questions, totals } = found;
  let number = questions.get(question);
  if (number === undefined) questions.set(question, (number = questions.size));

  const keyOf = (at: number) => number * mostItems + places[at]!;
  let known = places.length;
  while (known > 0 && !totals.has(keyOf(known - 1))) known--;
  let latest = known > 0 ? totals.get(keyOf(known - 1))! : new Totals();
  for (; known < places.length; known++) {
    latest = latest.copy();
    latest.add(items[places[known]!]!);
    totals.set(keyOf(known), latest);
  }
  return latest;
}
