// The results that calculators of one unchanged workbook share, by worksheet and cell.

import type { OperandResult } from "../formula/types";
import type { Finished, FormulaCell, Token } from "./calculation-order";

/** What stands in an area whose formulas are all finished. */
export type FinishedArea = {
  readonly results: OperandResult[];
  readonly text: number; // characters that reading it costs
  readonly formulas: Finished; // stands for the results of all its formulas
};

const mostSharedCells = 1_000_000;

export class FinishedCells {
  readonly #sheets = new Map<string, Map<string, Finished>>();
  readonly #areas = new Map<string, FinishedArea | "asked for">(); // by worksheet and address
  #latest: { address: string; area: FinishedArea } | undefined;
  #room = mostSharedCells;

  area(address: string): FinishedArea | undefined {
    const known = this.#areas.get(address);
    if (known !== "asked for") return known;
    if (this.#latest?.address !== address) return undefined;
    this.addArea(address, this.#latest.area);
    return this.#latest.area;
  }

  /**
   * Keeps an area from the second time on that somebody asks for it. Formulas of a column
   * often have one each, and together those would fill the memory.
   */
  addArea(address: string, area: FinishedArea): void {
    if (!this.#areas.has(address)) {
      this.#areas.set(address, "asked for");
      this.#latest = { address, area };
    } else if (area.results.length <= this.#room) {
      this.#areas.set(address, area);
      this.#room -= area.results.length;
    }
  }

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
