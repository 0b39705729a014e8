// What the parts of the calculator know of each other.

import type { CalculationBudget } from "../formula/calculation-budget";
import type { TableResolver } from "../formula/table-references";
import type {
  FormulaValue,
  OperandResult,
  ReferenceLocation,
  ScalarValue,
  WorksheetEngine,
} from "../formula/types";
import type { WorksheetModel } from "../workbook/model/workbook-model";
import type { WorkbookName } from "../workbook/model/workbook-name";
import type { CalculationOrder } from "./calculation-order";
import type { FinishedCells } from "./finished-cells";
import type { FormulaSheet } from "./work";

export type CalculatedWorkbook = {
  readonly sheets: readonly WorksheetModel[];
  readonly namedRanges: readonly WorkbookName[];
  readonly date1904: boolean;
};

/** What the engines of a workbook's worksheets share during one calculation. */
export type SharedCalculation = {
  readonly workbook: CalculatedWorkbook;
  readonly budget: CalculationBudget;
  readonly order: CalculationOrder;
  readonly tables: TableResolver;
  readonly past: FinishedCells;
  engine(sheet: string): SheetEngine;
};

/** The engine of a worksheet, as the rest of the calculator sees it. */
export type SheetEngine = WorksheetEngine &
  FormulaSheet & {
    readonly calculator: SharedCalculation;
    /** Whether the formula of a defined name is being calculated, which belongs to no worksheet. */
    readonly isNamedFormula: boolean;
    /** The value of a cell inside the grid. Fails with its error. */
    cellValue(address: string): ScalarValue;
    /** The same as an item. Whoever reads it pays for it. */
    cellOperand(address: string): OperandResult;
    /** What a range is within an expression: a cell, or a list that nobody has read. */
    areaValue(area: ReferenceLocation): FormulaValue;
  };
