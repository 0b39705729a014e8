// What the parts of the calculation hand to each other: syntax trees, values, and
// the engine as worksheet functions see it.

import type { WorksheetModel } from "../workbook/model/workbook-model";
import type { WorkbookName } from "../workbook/model/workbook-name";
import type { CalculationBudget } from "./calculation-budget";
import type { CellPosition, CellRectangle } from "./cell-address";
import type { Refusal } from "./refusal";
import type { WorksheetError } from "./values/worksheet-errors";

// --- Syntax trees -----------------------------------------------------------

/** A cell as a formula writes it, with or without "$". Counted from 0. */
export type CellPoint = { row: number; col: number; lockColumn: boolean; lockRow: boolean };

/**
 * One node of a formula. Trees are shared between callers and never change.
 *
 * `sheet` is absent for the formula's own sheet, and the empty text for a bare "!",
 * which stands for the sheet that uses a defined name.
 */
export type FormulaAstNode =
  | { readonly kind: "number"; readonly value: number } // never negative: signs are nodes
  | { readonly kind: "string"; readonly value: string }
  | { readonly kind: "boolean"; readonly value: boolean }
  | { readonly kind: "error"; readonly value: ErrorLiteral }
  | { readonly kind: "missing" } // an empty argument
  | { readonly kind: "group"; readonly value: FormulaAstNode }
  | { readonly kind: "cell"; readonly sheet?: string; readonly point: CellPoint }
  | {
      readonly kind: "range";
      readonly sheet?: string;
      readonly first: CellPoint; // the ends stand in the order written
      readonly last: CellPoint;
      readonly lastWorksheetRelative?: true; // the last end has a bare "!" of its own
    }
  | { readonly kind: "name"; readonly name: string; readonly sheet?: string }
  | { readonly kind: "structured"; readonly value: string } // the exact text
  | { readonly kind: "call"; readonly name: string; readonly args: readonly FormulaAstNode[] }
  | { readonly kind: "unary"; readonly operator: "+" | "-" | "%"; readonly value: FormulaAstNode }
  | {
      readonly kind: "binary";
      readonly operator: BinaryOperator;
      readonly left: FormulaAstNode;
      readonly right: FormulaAstNode;
    };

export type BinaryOperator = ":" | "^" | "*" | "/" | "+" | "-" | "&" | ComparisonSign;

export type ComparisonSign = "=" | "<>" | "<" | ">" | "<=" | ">=";

/** The errors that a formula may write. */
export type ErrorLiteral = Exclude<WorksheetError, "#CALC!" | "#CIRCULAR!">;

/** A table reference found in formula text, such as `Sales[[#All],[Jan]]`. */
export type StructuredReference = {
  name: string; // empty for the table that holds the formula's cell
  selector: "data" | "all" | "headers" | "row";
  first: string; // headings as written; equal for a single column
  last: string;
  length: number; // characters of the text that the reference spans
};

// --- Values -----------------------------------------------------------------

export type ScalarValue = number | string | boolean;

/**
 * What an expression gives. A list holds a range's cells row by row. Within an expression it
 * is empty, because no cell of it is read before somebody can use them all.
 */
export type FormulaValue = ScalarValue | ScalarValue[];

/** One item of an argument, which remembers where it came from. */
export type OperandResult =
  | {
      value: ScalarValue; // the empty text for a blank cell
      error?: undefined;
      blank: boolean; // a cell with neither formula nor value
      reference: boolean; // read from cells; false for what the formula itself writes or computes
    }
  | { error: WorksheetError; value?: undefined; blank: false; reference: boolean };

/** A rectangle, from its top-left to its bottom-right corner, counted from 0. */
export type ReferenceLocation = { sheet: string; start: CellPosition; end: CellPosition };

/** The cells of a reference. None of them is calculated before somebody looks at it. */
export type ReferenceData = CellRectangle & {
  /** One cell alone. */
  cell(position: CellPosition): OperandResult;
  /** The cells of another area of the same worksheet. */
  part(area: CellRectangle): ReferenceData;
  /** All cells, row by row. */
  readonly results: readonly OperandResult[];
  /** The same without a copy, for work that formulas share. */
  readonly list: CellList;
  /** The same from the last cell to the first. Areas that end alike share their cells so. */
  readonly fromEnd: CellList;
};

/** Cells row by row. */
export type CellList = {
  readonly items: readonly OperandResult[]; // all behind the first `count` belong to longer lists
  readonly count: number;
  /** Tells cells apart that formulas share. Absent where only one formula has read them. */
  readonly id?: string;
  /** They depend on the clock or on chance. */
  readonly isVolatile?: boolean;
  /** They stand from the last to the first. */
  readonly isFromEnd?: boolean;
};

// --- Worksheet functions ----------------------------------------------------

/** What a function is called with, as it stands in the formula: nobody has calculated it yet. */
export type Argument = FormulaAstNode;

/** Neither absent nor left empty. */
export function isGiven(argument: Argument | undefined): argument is Argument {
  return argument !== undefined && argument.kind !== "missing";
}

export type PlainReference = Extract<
  FormulaAstNode,
  { kind: "cell" | "range" | "name" | "structured" }
>;

const plainReferences = new Set<FormulaAstNode["kind"]>(["cell", "range", "name", "structured"]);

/** Whether a node names cells without calculating which. A name may also stand for a value. */
export function isPlainReference(node: FormulaAstNode): node is PlainReference {
  return plainReferences.has(node.kind);
}

/**
 * The engine as worksheet functions see it. Readers fail with a worksheet error; a cell's own errors are items of
 * `referenceData` and failures of all others.
 */
export type FunctionEngine = {
  /** The cell being calculated, or the one that uses the defined name being calculated. */
  readonly currentCell?: string;
  readonly date1904: boolean;
  /**
   * Whether an argument that takes several values is being calculated. Other programs then
   * calculate functions such as ROW for each cell of a range.
   */
  readonly isWithinList: boolean;
  /** `charge()` for each item or step, `charge(length, "text")` for texts that are built. */
  readonly calculationBudget: CalculationBudget;

  /** An argument's value; the empty text for an empty argument. A blank cell reads as "". */
  evalArg(argument: Argument | undefined): FormulaValue;
  /** Calculates an argument that takes several values. */
  asList<Result>(calculate: () => Result): Result;
  /** Another function over the same or other arguments. */
  executeFunction(name: string, args: readonly Argument[]): FormulaValue;

  referenceData(reference: Argument): ReferenceData;
  /**
   * Does what formulas ask of the same cells once for all of them, and charges it once. The name
   * tells which work it is. No formula may be calculated for it.
   */
  once<Result>(cells: readonly CellList[], name: string, work: () => Result): Result;
  /** Where a reference lies. Its relative names are seen from `origin`. */
  referenceLocation(reference: Argument, origin?: string): ReferenceLocation;
  /** The stored formula of the top-left cell. */
  referenceFormula(reference: Argument): string | undefined;
  /** All cells, but blank ones for those that a filter hides or that are subtotals themselves. */
  shownCells(reference: Argument): CellList;
};

// --- Calculators ------------------------------------------------------------

export type EvaluationResult = {
  readonly value: ScalarValue;
  readonly error: boolean; // the formula failed, and `value` is its error text
  readonly refusal?: Refusal | undefined; // why it can't be calculated at all
  /** It depends on the clock or on chance. */
  readonly isVolatile?: boolean;
  /** The formula itself uses a name that is defined nowhere. */
  readonly hasUnknownName?: boolean;
};

/**
 * The calculator of a workbook, seen from one of its worksheets. It holds for one
 * state of the model: a changed model needs a new one. Formulas begin with "=".
 */
export type WorksheetEngine = FunctionEngine & {
  /** The worksheet of that name, in any letter case; an unknown one fails with "#REF!". */
  forSheet(name: string): WorksheetEngine;

  /**
   * The value of a cell's formula, or its error text. Fails only when the budget is
   * spent. The id is the cell's address, or "validation:" and the address for a rule,
   * which may read its own cell.
   */
  evaluate(formula: string, id: string): ScalarValue;
  evaluateResult(formula: string, id: string): EvaluationResult;
  /** Gives "Calculation paused" once the budget is spent. */
  evaluateForDisplay(formula: string, id: string): ScalarValue;

  /** A cell's value, its formula calculated first. An error in the cell is a failure. */
  getCellValue(address: string): ScalarValue;
  /** The values of a reference, row by row. */
  referenceMatrix(reference: FormulaAstNode, origin?: string): ScalarValue[][];
};

/** What formulas see of a workbook. */
export type CalculatedModel = {
  readonly sheets: readonly WorksheetModel[];
  readonly date1904?: boolean;
  readonly namedRanges?: readonly WorkbookName[];
};

export type CalculatorOptions = {
  budget?: CalculationBudget;
  /**
   * A calculator whose finished cells the new one takes over: of the same model, for
   * a fresh budget, or of an earlier one. The caller vouches that nothing which a
   * formula reads is different. A finished cell costs what it would cost anew.
   */
  after?: WorksheetEngine;
};
