// What has been calculated: the results of formulas, by worksheet and cell, and what several
// formulas ask for alike.

import type { SharedRows } from "./shared-rows";
import type { Finished, FormulaCell, Work } from "./work";

/** What came of a piece of work: a result, or the worksheet error that it failed with. */
export type Answer = Work & { readonly outcome: { result: unknown } | { failure: unknown } };

export class FinishedCells {
  readonly answers = new Map<string, Answer>();
  readonly rows = new Map<string, SharedRows>(); // by worksheet, first cell and width
  readonly #sheets = new Map<string, Map<string, Finished>>();

  /** Knows the formulas of `before`, but reads their cells anew. */
  constructor(private readonly before?: FinishedCells) {}

  find(cell: FormulaCell): Finished | undefined {
    const result = this.#sheets.get(cell.engine.sheetKey)?.get(cell.id);
    return result?.formula === cell.formula ? result : this.before?.find(cell);
  }

  add({ engine, id }: FormulaCell, result: Finished): void {
    const key = engine.sheetKey;
    let cells = this.#sheets.get(key);
    if (!cells) this.#sheets.set(key, (cells = new Map()));
    cells.set(id, result);
  }
}
