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

  find({ engine, id, formula }: FormulaCell): Finished | undefined {
    const result = this.#sheets.get(engine.sheetKey)?.get(id);
    return result?.formula === formula ? result : undefined;
  }

  add({ engine, id }: FormulaCell, result: Finished): void {
    const key = engine.sheetKey;
    let cells = this.#sheets.get(key);
    if (!cells) this.#sheets.set(key, (cells = new Map()));
    cells.set(id, result);
  }
}
