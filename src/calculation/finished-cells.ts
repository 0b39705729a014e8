// What calculators of one unchanged workbook share: the results of formulas, by worksheet and
// cell, and what several formulas ask for alike.

import { SharedRows } from "./shared-rows";
import type { Finished, FormulaCell, Token, Work } from "./work";

/** What came of a piece of work: a result, or the worksheet error that it failed with. */
export type Answer = Work & { readonly outcome: { result: unknown } | { failure: unknown } };

export class FinishedCells {
  readonly answers = new Map<string, Answer>();
  readonly #sheets = new Map<string, Map<string, Finished>>();
  readonly #rows = new Map<string, SharedRows>(); // by worksheet, first cell and width

  /** What depends on the clock or on chance holds for one calculation alone. */
  find({ engine, id, formula }: FormulaCell, moment: Token): Finished | undefined {
    const result = this.#sheets.get(engine.sheetKey)?.get(id);
    const holds = result?.formula === formula && (!result.moment || result.moment === moment);
    return holds ? result : undefined;
  }

  add({ engine, id }: FormulaCell, result: Finished): void {
    const key = engine.sheetKey;
    let cells = this.#sheets.get(key);
    if (!cells) this.#sheets.set(key, (cells = new Map()));
    cells.set(id, result);
  }

  /** The cells right of and below the first one, in rows of this width. */
  rows(first: string, width: number, moment: Token): SharedRows {
    const key = `${first}:${width}`;
    const known = this.#rows.get(key);
    if (known && (!known.moment || known.moment === moment)) return known;
    const rows = known?.steadyRows() ?? new SharedRows(key, width);
    this.#rows.set(key, rows);
    return rows;
  }
}
