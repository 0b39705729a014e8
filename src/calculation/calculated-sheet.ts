// Calculates the formulas of one worksheet. Failures travel as exceptions whose
// message is a worksheet error or a plain sentence; they become values only where a
// formula ends.

import { isCalculationLimit } from "../formula/calculation-budget";
import { cellName, isOnGrid, parseCellRef, rectangleBetween } from "../formula/cell-address";
import { isWithin } from "../formula/cell-area";
import { calculatedTree } from "../formula/formula-tree";
import { nameKey } from "../formula/identifiers";
import { structuredReference } from "../formula/table-references";
import {
  type Argument,
  type CellList,
  type EvaluationResult,
  type FormulaAstNode,
  type FormulaValue,
  isPlainReference,
  type OperandResult,
  type ReferenceData,
  type ReferenceLocation,
  type ScalarValue,
} from "../formula/types";
import {
  failureText,
  failWith,
  isWorksheetErrorText,
  worksheetFailure,
} from "../formula/values/worksheet-errors";
import { isBlankValue, singleValue } from "../formula/values/worksheet-values";
import { worksheetFunctions } from "../functions/families";
import { sheetPrefix } from "../functions/lookup/address-function";
import type { WorksheetModel } from "../workbook/model/workbook-model";
import { isBlankCell, storedValue } from "./cell-content";
import type { ComparisonOperand } from "./comparison";
import { definedNameValue, nameUse } from "./defined-names";
import { failedFormula } from "./failed-formula";
import { referencedArea } from "./references";
import { SheetArea } from "./sheet-area";
import type { SharedCalculation, SheetEngine } from "./sheet-engine";
import { type AskedNode, type AskedWorkbook, treeValue } from "./tree-value";
import { FormulaCell } from "./work";

const deepestExpression = 128; // within one formula

const rulePrefix = "validation:";

/** All that changes during a calculation is kept elsewhere, so engines may be inherited from. */
export class CalculatedSheet implements SheetEngine {
  readonly sheetKey: string;
  private readonly formulas = new Map<string, FormulaCell>();
  private readonly asked: AskedWorkbook;

  constructor(
    readonly calculator: SharedCalculation,
    readonly sheet: WorksheetModel,
  ) {
    this.sheetKey = nameKey(sheet.name);
    this.asked = {
      valueOf: (node) => this.askedValue(node),
      comparisonOperand: (node, value) => this.comparisonOperand(node, value),
    };
  }

  get calculationBudget() {
    return this.calculator.budget;
  }

  get date1904() {
    return this.calculator.workbook.date1904;
  }

  get isWithinList() {
    return this.calculator.order.run.isWithinList;
  }

  asList<Result>(calculate: () => Result): Result {
    const { run } = this.calculator.order;
    const before = run.isWithinList;
    run.isWithinList = true;
    try {
      return calculate();
    } finally {
      run.isWithinList = before;
    }
  }

  get currentCell() {
    return this.calculator.order.run.place.currentCell;
  }

  forSheet(name: string): SheetEngine {
    return this.calculator.engine(name);
  }

  // --- Formulas ---------------------------------------------------------------

  evaluate(formula: string, id: string): ScalarValue {
    return this.evaluateResult(formula, id).value;
  }

  evaluateResult(formula: string, id: string): EvaluationResult {
    this.calculationBudget.check();
    if (!formula.startsWith("=")) return { value: formula, error: false };
    return this.calculator.order.result(this.formulaAt(formula, id));
  }

  evaluateForDisplay(formula: string, id: string): ScalarValue {
    try {
      return this.evaluateResult(formula, id).value;
    } catch (failure) {
      if (isCalculationLimit(failure)) return "Calculation paused";
      throw failure;
    }
  }

  private formulaAt(formula: string, id: string): FormulaCell {
    const isStored = this.sheet.cells[id]?.formula === formula;
    const key = isStored ? id : id + formula;
    const known = this.formulas.get(key);
    if (known) return known;
    const stored = isStored ? undefined : this.sheet.cells[id]?.formula;
    const inPlaceOf = stored ? this.formulaAt(stored, id) : undefined;
    const cell = new FormulaCell(this, id, formula, isStored, inPlaceOf);
    this.formulas.set(key, cell);
    return cell;
  }

  /** Called by the calculation's order, when it is this formula's turn. */
  calculateFormula({ formula, id }: FormulaCell): EvaluationResult {
    const { budget, order } = this.calculator;
    order.run.place = { currentCell: id.startsWith(rulePrefix) ? id.slice(rulePrefix.length) : id };
    try {
      budget.charge(formula.length, "text");
      const tree = calculatedTree(formula);
      const value = singleValue(this.evalArg(tree));
      const isBlank = value === "" && this.comparisonOperand(tree, value).blank;
      budget.check();
      return { value: isBlank || value === 0 ? 0 : value, error: false };
    } catch (failure) {
      budget.check();
      return failedFormula(failure);
    }
  }

  // --- Expressions --------------------------------------------------------------

  evalArg(node?: FormulaAstNode): FormulaValue {
    if (!node || node.kind === "missing") return "";
    const { budget, order } = this.calculator;
    const { run } = order;
    budget.charge();
    if (run.depth === 0) order.beginExpression();
    run.depth++;
    try {
      if (run.depth > deepestExpression) failWith("#NUM!");
      const value = treeValue(node, this.asked);
      return typeof value === "number" && !Number.isFinite(value) ? failWith("#NUM!") : value;
    } finally {
      run.depth--;
    }
  }

  private askedValue(node: AskedNode): FormulaValue {
    const { calculator } = this;
    switch (node.kind) {
      case "call":
        return this.executeFunction(node.name, node.args);
      case "name":
        return definedNameValue(calculator, nameUse(calculator, this.sheet.name, node));
      case "structured": {
        const reference = structuredReference(node.value)!;
        return this.areaValue(calculator.tables(this.sheet.name, this.currentCell, reference));
      }
      case "binary":
        return this.areaValue(this.referenceLocation(node));
    }
    const { sheet = this.sheet.name } = node;
    if (node.kind === "range")
      return this.areaValue({ sheet, ...rectangleBetween(node.first, node.last) });
    return this.forSheet(sheet).cellValue(cellName(node.point.row, node.point.col));
  }

  /** Tells whether an operand of a comparison is a single blank cell. */
  comparisonOperand(operand: FormulaAstNode, value: FormulaValue): ComparisonOperand {
    if (value !== "" && value !== 0) return { value };
    const handed = isBlankValue(value) ? { value, blank: true } : { value };
    const node = referringNode(operand);
    if (!node) return handed;
    try {
      return referencedArea(this, node).isBlank ? { value, blank: true } : handed;
    } catch (failure) {
      if (!isNoReference.has(failureText(failure))) throw failure;
      return handed;
    }
  }

  executeFunction(name: string, args: readonly Argument[]): FormulaValue {
    this.calculationBudget.charge(1 + args.length);
    const known = worksheetFunctions.get(name) ?? failWith("#NAME?");
    if (known.isVolatile) this.calculator.order.run.isVolatile = true;
    return known.call(this, args);
  }

  // --- Cells ----------------------------------------------------------------------

  getCellValue(address: string): ScalarValue {
    const position = parseCellRef(address);
    if (!position || !isOnGrid(position)) return failWith("#REF!");
    return this.cellValue(cellName(position.row, position.col));
  }

  cellValue(address: string): ScalarValue {
    this.calculationBudget.charge();
    const value = this.unpaidValue(address);
    if (typeof value === "string") this.calculationBudget.charge(value.length, "text");
    return value;
  }

  private unpaidValue(address: string): ScalarValue {
    const stored = this.sheet.cells[address];
    if (!stored?.formula) return storedValue(stored);
    const result = this.evaluateResult(stored.formula, address);
    if (!result.error) return result.value;
    const cell = () => sheetPrefix(this.sheet.name) + address;
    throw result.refusal?.readFrom(cell) ?? worksheetFailure(String(result.value));
  }

  cellOperand(address: string): OperandResult {
    try {
      const value = this.unpaidValue(address);
      return { value, blank: isBlankCell(this.sheet.cells[address]), reference: true };
    } catch (failure) {
      const error = failureText(failure);
      if (!isWorksheetErrorText(error)) throw failure;
      return { error, blank: false, reference: true };
    }
  }

  /** What a range is within an expression: a cell, or a list that nobody has read. */
  areaValue({ sheet, ...rectangle }: ReferenceLocation): FormulaValue {
    const { engine, start, end } = new SheetArea(this.forSheet(sheet), rectangle);
    const isCell = start.row === end.row && start.col === end.col;
    return isCell ? engine.cellValue(cellName(start.row, start.col)) : [];
  }

  // --- References -------------------------------------------------------------------

  /** Whether the formula of a defined name is being calculated, which belongs to no worksheet. */
  get isNamedFormula(): boolean {
    return this.calculator.order.run.place.name !== undefined;
  }

  referenceLocation(reference: FormulaAstNode, origin?: string): ReferenceLocation {
    const { engine, start, end } = referencedArea(this, reference, origin);
    return { sheet: engine.sheet.name, start, end };
  }

  referenceFormula(reference: Argument): string | undefined {
    const { engine, start } = referencedArea(this, reference);
    return engine.sheet.cells[cellName(start.row, start.col)]?.formula || undefined;
  }

  referenceData(reference: Argument): ReferenceData {
    return referencedArea(this, reference);
  }

  referenceMatrix(reference: FormulaAstNode, origin?: string): ScalarValue[][] {
    return referencedArea(this, reference, origin).values;
  }

  shownCells(reference: Argument): CellList {
    const area = referencedArea(this, reference);
    const cell = parseCellRef(this.currentCell ?? "");
    if (area.engine.sheet === this.sheet && cell && isWithin(area, cell)) failWith("#CIRCULAR!");
    return area.shownCells();
  }

  once<Result>(cells: readonly CellList[], name: string, work: () => Result): Result {
    return this.calculator.order.once(cells, name, work);
  }
}

// "#N/A" comes from an XLOOKUP without a match, whose value may be the empty text.
const isNoReference = new Set(["#REF!", "#NAME?", "#VALUE!", "#NUM!", "#N/A"]);

/** The part of an operand that may stand for cells, without what surrounds it. */
function referringNode(operand: FormulaAstNode): FormulaAstNode | undefined {
  let node = operand;
  while (node.kind === "group" || (node.kind === "unary" && node.operator === "+"))
    node = node.value;
  return isPlainReference(node) ? node : undefined;
}
