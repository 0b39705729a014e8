// The results that calculators of one unchanged workbook share, by worksheet and cell.

import type { Finished, FormulaCell } from "./calculation-order";

export class FinishedCells {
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
