// The cells of an area, read once for all formulas that ask for them. Areas that begin at the
// same cell and are as wide share their rows: a running total reads one row more than the one
// above it. What was read never changes, and more of it comes only at the end.

import type { OperandResult } from "../formula/types";
import type { Token, Work } from "./work";

type Part = Work & { readonly end: number }; // how many rows it makes with those before it

export class SharedRows {
  readonly items: OperandResult[] = []; // row by row
  /** The calculation that the rows hold for, once one of them depends on the clock or on chance. */
  moment: Token | undefined;
  #steadyRows = Infinity; // the others, which come first
  readonly #parts: Part[] = []; // each builds on the one before it
  #text = 0; // characters that were read since the last of them
  #formulas: Work[] = [];

  constructor(
    readonly key: string,
    readonly width: number,
    private readonly moments = 0, // that the area has seen before
  ) {}

  get count(): number {
    return this.items.length / this.width;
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
      this.#endPart();
      this.moment = moment;
      this.#steadyRows = this.count;
    }
    for (const item of row) {
      this.items.push(item);
      if (typeof item.value === "string") this.#text += item.value.length;
    }
    for (const formula of formulas) this.#formulas.push(formula);
  }

  /** The work on the first rows. It may include some rows more that others have read. */
  workOn(rows: number): Work {
    const parts = this.#parts;
    if ((parts.at(-1)?.end ?? 0) < rows) this.#endPart();
    let [low, high] = [0, parts.length - 1];
    if (high > 0 && parts[high - 1]!.end < rows) return parts[high]!; // most often the latest
    while (low < high) {
      const middle = (low + high) >> 1;
      if (parts[middle]!.end < rows) low = middle + 1;
      else high = middle;
    }
    return parts[low]!;
  }

  #endPart(): void {
    const last = this.#parts.at(-1);
    const rows = this.count - (last?.end ?? 0);
    if (rows === 0) return;
    this.#parts.push({
      end: this.count,
      work: rows * this.width,
      text: this.#text,
      builtOn: last ? [last, ...this.#formulas] : this.#formulas,
      unresolvedNames: 0,
      chargedTo: undefined,
    });
    this.#text = 0;
    this.#formulas = [];
  }

  /** The rows that hold for every calculation. */
  steadyRows(): SharedRows {
    const steady = new SharedRows(this.key, this.width, this.moments + 1);
    for (let place = 0; place < this.#steadyRows * this.width; place++)
      steady.items.push(this.items[place]!);
    for (const part of this.#parts) if (this.isSteady(part.end)) steady.#parts.push(part);
    return steady;
  }
}
