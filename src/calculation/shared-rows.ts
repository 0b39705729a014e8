// The cells of an area, read once for all formulas that ask for them. Areas that begin at the
// same cell and are as wide share their rows: a running total reads one row more than the one
// above it. What was read never changes, and more of it comes only at the end.

import type { OperandResult } from "../formula/types";
import type { Work } from "./work";

export class SharedRows {
  readonly items: OperandResult[] = []; // row by row
  readonly #work: Work[] = []; // on each row, which builds on the one before it

  constructor(
    readonly width: number,
    /** How many of them hold for every calculation. */
    private readonly steady = Infinity,
  ) {}

  get count(): number {
    return this.#work.length;
  }

  areSteady(rows = Infinity): boolean {
    return rows <= this.steady;
  }

  add(row: readonly OperandResult[], formulas: readonly Work[]): void {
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

  /** The same rows, for one calculation alone to go on with. */
  forNow(): SharedRows {
    const rows = new SharedRows(this.width, this.count);
    for (const item of this.items) rows.items.push(item);
    for (const work of this.#work) rows.#work.push(work);
    return rows;
  }
}
