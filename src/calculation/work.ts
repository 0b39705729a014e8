// What came of formulas and of other pieces of a calculation, and what it cost.

import type { BudgetLimits } from "../formula/calculation-budget";
import type { EvaluationResult, FormulaValue } from "../formula/types";
import type { WorksheetModel } from "../workbook/model/workbook-model";
import type { WorkbookName } from "../workbook/model/workbook-name";
import type { SharedRows } from "./shared-rows";

/** An empty object that stands for a calculation, so that results don't keep all of it alive. */
export type Token = object;

/**
 * Something that formulas build on: another formula, or what several of them ask for alike. A
 * calculation is charged for it once, whoever asks first, and also where an earlier one did it.
 */
export type Work = BudgetLimits & {
  readonly builtOn: readonly BuiltOn[];
  readonly chargedTo: Token | undefined; // the calculation that did it
};

/** Some work, or the first rows of an area, of which each is charged once. */
export type BuiltOn = Work | { readonly rows: SharedRows; readonly count: number };

/** What came of a formula. */
export type Finished = EvaluationResult &
  Work & {
    readonly formula: string;
    /** It depends on the clock or on chance, and holds for one calculation alone. */
    isVolatile: boolean;
  };

/** The worksheet of a formula. */
export type FormulaSheet = {
  readonly sheet: WorksheetModel;
  readonly sheetKey: string;
  /** Called by the calculation's order, when it is this formula's turn. */
  calculateFormula(cell: FormulaCell): EvaluationResult;
};

/** A formula at a cell. */
export class FormulaCell {
  number = 0; // counted as calculations begin; 0 while it isn't being calculated
  finished: Finished | undefined = undefined;
  partOfCycle: CyclePart | undefined = undefined;
  /** The cell's own formula, where this one is only tried out. */
  readonly inPlaceOf: FormulaCell;

  constructor(
    readonly engine: FormulaSheet,
    readonly id: string, // the address, or "validation:" and the address
    readonly formula: string,
    readonly isStored: boolean,
    inPlaceOf?: FormulaCell,
  ) {
    this.inPlaceOf = inPlaceOf ?? this;
  }
}

/** A result that stands, but that no other cell may read before its cycle is complete. */
export type CyclePart = { cell: FormulaCell; number: number; lowest: number; result: Finished };

/** One formula while it is being calculated. Every limit in here holds for that formula alone. */
export type Run = {
  readonly number: number; // of its cell; 0 for what is asked from outside
  readonly nesting: number; // expressions on the call stack below it
  lowest: number; // the first cell that it has led back to
  builtOn: BuiltOn[];
  isVolatile: boolean;
  isWithinList: boolean; // see FunctionEngine
  depth: number; // of expressions within each other
  hasUnknownName: boolean;
  nameDepth: number;
  nameVisits: number;
  names: Map<WorkbookName, NameResults> | undefined; // made when the formula uses one
  place: FormulaPlace;
};

/** Results of a defined name and its uses under calculation, by the cell that uses it. */
export type NameResults = { finished: Map<string, FormulaValue>; active: Set<string> };

/** Where references without a sheet or a "$" are seen from. */
export type FormulaPlace = {
  readonly currentCell?: string;
  readonly name?: { caller: string; isQualified: boolean }; // the use of a defined name
};
