// The cells of an area, read once for all formulas that ask for them. Areas that begin at the
// same cell and are as wide share their rows: a running total reads one row more than the one
// above it. Read from the last row up, areas that end alike do so too. What was read never
// changes, and more of it comes only at the end.

import type { OperandResult } from "../formula/types";
import type { BuiltOn, Work } from "./work";

export class SharedRows {
  readonly items: OperandResult[] = []; // row by row
  readonly #formulas: BuiltOn[] = []; // that the rows build on
  readonly #ends: number[] = []; // how many of them, up to and with each row

  constructor(
    readonly id: string,
    readonly width: number,
    /** How many of them hold for every calculation. */
    private readonly steady = Infinity,
  ) {}

  get count(): number {
    return this.#ends.length;
  }

  areSteady(rows = Infinity): boolean {
    return rows <= this.steady;
  }

  add(row: readonly OperandResult[], formulas: readonly BuiltOn[]): void {
    for (const item of row) this.items.push(item);
    for (const formula of formulas) this.#formulas.push(formula);
    this.#ends.push(this.#formulas.length);
  }

  /** The work on the rows from `first` up to `end`, which is none of them. */
  workOn(first: number, end: number): Work {
    const work = (end - first) * this.width;
    let text = 0; // characters that were read
    for (let place = first * this.width; place < end * this.width; place++) {
      const { value } = this.items[place]!;
      if (typeof value === "string") text += value.length;
    }
    const builtOn = this.#formulas.slice(this.#ends[first - 1] ?? 0, this.#ends[end - 1]);
    return { work, text, builtOn, chargedTo: undefined };
  }

  /** The same rows, for one calculation alone to go on with. */
  forNow(): SharedRows {
    const rows = new SharedRows(this.id, this.width, this.count);
    for (const item of this.items) rows.items.push(item);
    for (const formula of this.#formulas) rows.#formulas.push(formula);
    for (const end of this.#ends) rows.#ends.push(end);
    return rows;
  }
}
