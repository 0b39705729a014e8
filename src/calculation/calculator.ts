// What the engines of a workbook's worksheets share during one calculation.

import type { CalculationBudget } from "../formula/calculation-budget";
import { nameKey } from "../formula/identifiers";
import { tableResolver, type TableResolver } from "../formula/table-references";
import { failWith } from "../formula/values/worksheet-errors";
import { CalculationOrder } from "./calculation-order";
import type { FinishedCells } from "./finished-cells";
import type { CalculatedWorkbook, SharedCalculation } from "./sheet-engine";
import { CalculatedSheet } from "./calculated-sheet";

export class Calculator implements SharedCalculation {
  readonly order: CalculationOrder;
  readonly tables: TableResolver;
  readonly #engines = new Map<string, CalculatedSheet>(); // by each spelling that was asked for

  constructor(
    readonly workbook: CalculatedWorkbook,
    readonly budget: CalculationBudget,
    readonly past: FinishedCells,
  ) {
    this.order = new CalculationOrder(budget, past);
    this.tables = tableResolver(workbook.sheets);
  }

  /** The engine of a worksheet, built when it is first needed. */
  engine(name: string): CalculatedSheet {
    return this.#engines.get(name) ?? this.#findEngine(name);
  }

  #findEngine(name: string): CalculatedSheet {
    const key = nameKey(name);
    let engine = this.#engines.get(key);
    if (!engine) {
      const sheet = this.workbook.sheets.find((sheet) => nameKey(sheet.name) === key);
      if (!sheet) return failWith("#REF!");
      engine = new CalculatedSheet(this, sheet);
      this.#engines.set(key, engine);
    }
    this.#engines.set(name, engine);
    return engine;
  }
}
