// The results that calculators of one unchanged workbook share, by worksheet and cell.

import type { Finished, FormulaCell, Token } from "./calculation-order";

export class FinishedCells {
  readonly #sheets = new Map<string, Map<string, Finished>>();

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
}
