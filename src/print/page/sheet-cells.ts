// The cells of a worksheet as they are printed: calculated, written out and with their looks.

import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { CalculationBudget } from "../../formula/calculation-budget";
import { formatCellValue, numberIn } from "../../workbook/formats/format-cell-value";
import { isGeneral } from "../../workbook/formats/number-format";
import {
  effectiveCellFormat,
  type EffectiveCellFormat,
} from "../../workbook/look/effective-cell-format";
import type { CellValue, WorkbookModel, WorksheetModel } from "../../workbook/model/workbook-model";

export type PrintedCell = {
  text: string;
  format: EffectiveCellFormat;
  number: number | undefined; // or a date or time: its text says nothing when it is cut off
  hasFreeDecimals: boolean; // its format shows as many as there is room for
  standsRight: boolean; // unless its format says otherwise
};

const white = "#ffffff";

export class SheetCells {
  readonly #model: WorkbookModel;
  readonly #sheet: WorksheetModel;
  readonly #engine;
  /** Rules have a budget of their own at each cell, so that none can stop the print. */
  readonly #ruleBudget = new CalculationBudget();
  readonly #rules;

  constructor(model: WorkbookModel, sheet: WorksheetModel) {
    this.#model = model;
    this.#sheet = sheet;
    this.#engine = createWorksheetEngine(model, sheet.name);
    this.#rules = createWorksheetEngine(model, sheet.name, {
      budget: this.#ruleBudget,
      after: this.#engine,
    });
  }

  /** A formula's result; the empty text for an empty cell. */
  readonly value = (address: string): CellValue => {
    const { formula, value = "" } = this.#sheet.cells[address] ?? {};
    return formula ? (this.#engine.evaluate(formula, address) as CellValue) : value;
  };

  cell(address: string): PrintedCell {
    const cell = this.#sheet.cells[address];
    const value = this.value(address);
    const type = cell?.formula ? undefined : cell?.type;
    const { date1904 = false } = this.#model;
    const text = formatCellValue(value, cell?.format, { date1904, ...(type && { type }) });
    const number = numberIn(value, type);
    return {
      text,
      format: effectiveCellFormat(
        this.#sheet,
        address,
        value,
        this.#evaluateRule,
        this.#model.defaultFormat,
      ),
      number,
      hasFreeDecimals: isGeneral(cell?.format) && /[.,]/.test(text),
      standsRight: number !== undefined || Boolean(cell?.formula),
    };
  }

  /** Whether there is anything to see on white paper. */
  isVisible(address: string): boolean {
    const { formula, value = "" } = this.#sheet.cells[address] ?? {};
    if (formula || value !== "") return true;
    const { fill = white, dataBar, icon } = this.cell(address).format;
    return fill.toLowerCase() !== white || Boolean(dataBar || icon);
  }

  /** Rules that rank cells ask for the formulas in them, whose results are there already. */
  readonly #evaluateRule = (formula: string, address: string) => {
    if (formula === this.#sheet.cells[address]?.formula) return this.value(address);
    this.#ruleBudget.reset();
    return this.#rules.evaluate(formula, `validation:${address}`);
  };
}
