// The cells of an area, read once for all formulas that ask for them. Areas that begin at the
// same cell and are as wide share their rows: a running total reads one row more than the one
// above it. What was read never changes, and more of it comes only at the end.

import type { OperandResult } from "../formula/types";
import type { Token, Work } from "./work";

export class SharedRows {
  readonly items: OperandResult[] = []; // row by row
  /** The calculation that the rows hold for, once one of them depends on the clock or on chance. */
  moment: Token | undefined;
  #steadyRows = Infinity; // the others, which come first
  readonly #work: Work[] = []; // on each row, which builds on the one before it

  constructor(
    readonly key: string,
    readonly width: number,
    private readonly moments = 0, // that the area has seen before
  ) {}

  get count(): number {
    return this.#work.length;
  }

  isSteady(rows: number): boolean {
    return rows <= this.#steadyRows;
  }

  /** The same for the same rows, also in later calculations. */
  nameOf(rows: number): string {
    return this.isSteady(rows) ? this.key : `${this.key}@${this.moments}`;
  }

  add(row: readonly OperandResult[], formulas: readonly Work[], moment: Token | undefined): void {
    if (moment && !this.moment) {
      this.moment = moment;
      this.#steadyRows = this.count;
    }
    let text = 0; // characters that were read
    for (const item of row) {
      this.items.push(item);
      if (typeof item.value === "string") text += item.value.length;
    }
    const before = this.#work.at(-1);
    this.#work.push({
      work: this.width,
      text,
      builtOn: before ? [before, ...formulas] : formulas,
      unresolvedNames: 0,
      chargedTo: undefined,
    });
  }

  /** The work on the first rows. */
  workOn(rows: number): Work {
    return this.#work[rows - 1]!;
  }

  /** The rows that hold for every calculation. */
  steadyRows(): SharedRows {
    const steady = new SharedRows(this.key, this.width, this.moments + 1);
    for (let place = 0; place < this.#steadyRows * this.width; place++)
      steady.items.push(this.items[place]!);
    for (let row = 0; row < this.#steadyRows; row++) steady.#work.push(this.#work[row]!);
    return steady;
  }
}
