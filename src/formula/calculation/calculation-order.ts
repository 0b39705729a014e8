// Decides when which cell's formula is calculated. Formulas ask for the cells they
// read, and each is calculated on the way, once. Whatever cell is asked first, the
// values and the charges are the same:
//
// - Chains of any length work. Where formulas nest too deeply for the call stack,
//   the cell that was reached is calculated first, on an empty stack, and what
//   waits for it starts again. The abandoned attempts leave no charge.
// - Cells that lead back to themselves fail where they read each other.

import type { BudgetLimits, CalculationBudget } from "../calculation-budget";
import { CalculateFirst, isStackOverflow } from "../calculation-signals";
import type { EvaluationResult, FormulaValue } from "../types";
import type { WorkbookName } from "../../workbook/model/workbook-name";
import type { FinishedCells } from "./finished-cells";
import type { Outcomes } from "./repeated-expressions";
import type { ZezavavEngine } from "./zezavav-engine";

/** A formula at a cell. */
export type FormulaCell = {
  readonly engine: ZezavavEngine;
  readonly id: string; // the address, or "validation:" and the address
  readonly formula: string;
  readonly isStored: boolean; // the cell's own formula, not one that is tried out there
  readonly place: Place;
  finished?: Finished;
  assumed?: Assumed | undefined;
};

/** A result within a cycle that is not yet complete. */
type Assumed = { cell: FormulaCell; result: Finished; lowest: number };

/** Where a cell stands on the way from the outermost cell to the present one; 0 when it doesn't. */
type Place = { position: number };

/** What came of a formula, and what the calculation was charged for it alone. */
export type Finished = EvaluationResult &
  BudgetLimits & {
    readonly formula: string;
    readonly reads: readonly Finished[]; // other formulas whose results it used
    readonly isVolatile: boolean; // depends on the clock or on chance
  };

/** One formula while it is being calculated. Every limit in here holds for that formula alone. */
export type Run = {
  readonly position: number; // 0 for what is asked from outside
  readonly nesting: number; // expressions on the call stack below it
  lowest: number; // the lowest position that it has led back to
  reads: Finished[];
  isVolatile: boolean;
  depth: number; // of expressions within each other
  rangeComparisons: number;
  unresolvedNames: number;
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
  outcomes?: Outcomes; // of expressions that are calculated repeatedly from here
};

function newRun(position: number, nesting: number): Run {
  return {
    position,
    nesting,
    lowest: Infinity,
    reads: [],
    isVolatile: false,
    depth: 0,
    rangeComparisons: 0,
    unresolvedNames: 0,
    nameDepth: 0,
    nameVisits: 0,
    names: undefined,
    place: {},
  };
}

// A formula may add 128 expressions of its own before it reads the next cell.
const deepestNesting = 100;

const circular: Finished = {
  value: "#CIRCULAR!",
  error: true,
  work: 0,
  text: 0,
  formula: "",
  reads: [],
  isVolatile: false,
};

export class CalculationOrder {
  readonly #budget: CalculationBudget;
  readonly #past: FinishedCells;
  #charged = new Set<Finished>();
  #settled: BudgetLimits = { work: 0, text: 0 }; // charges of finished formulas
  #assumed: Assumed[] = [];
  #run = newRun(0, 0);
  unresolvedNames = 0;

  constructor(budget: CalculationBudget, past: FinishedCells) {
    this.#budget = budget;
    this.#past = past;
  }

  get run(): Run {
    return this.#run;
  }

  /** Names are calculated anew for each formula, and for each expression asked from outside. */
  beginExpression(): void {
    this.#run.nameVisits = 0;
    this.#run.names = undefined;
  }

  /** The result of a formula for whoever asks, another formula or a caller. */
  result(cell: FormulaCell): Finished {
    const isFinished = cell.finished && cell.place.position === 0;
    const result = isFinished ? cell.finished! : this.#unfinished(cell);
    const reader = this.#run;
    if (reader.position > 0 && reader.reads.at(-1) !== result) reader.reads.push(result);
    if (result.isVolatile) reader.isVolatile = true;
    return result;
  }

  #unfinished(cell: FormulaCell): Finished {
    const reader = this.#run;
    const back = cell.place.position || cell.assumed?.lowest;
    if (back) {
      reader.lowest = Math.min(reader.lowest, back);
      return cell.place.position ? circular : cell.assumed!.result;
    }
    const earlier = cell.isStored ? this.#past.find(cell) : undefined;
    if (earlier) {
      this.#chargeAgain(earlier);
      return (cell.finished = earlier);
    }
    if (reader.position === 0) return this.#outermost(cell);
    if (reader.nesting + reader.depth > deepestNesting) throw new CalculateFirst(cell);
    return this.#calculate(cell, reader.position + 1);
  }

  #outermost(cell: FormulaCell): Finished {
    const waiting = [cell];
    try {
      for (;;) {
        const next = waiting.at(-1)!;
        const unsettled = this.unsettled();
        try {
          const result = this.#calculate(next, waiting.length);
          waiting.pop();
          next.place.position = 0;
          if (waiting.length === 0) return result;
        } catch (signal) {
          if (!(signal instanceof CalculateFirst)) throw signal;
          this.#refundTo(unsettled);
          this.#takeAssumed(waiting.length + 1);
          next.place.position = waiting.length;
          waiting.push(signal.cell);
        }
      }
    } finally {
      for (const { place } of waiting) place.position = 0;
      this.#takeAssumed(0);
    }
  }

  #calculate(cell: FormulaCell, position: number): Finished {
    const { result, lowest } = this.#attempt(cell, position);
    if (lowest === position) return this.#finishCycle(cell, result, position);
    if (lowest < position) {
      cell.assumed = { cell, result, lowest };
      this.#assumed.push(cell.assumed);
      this.#run.lowest = Math.min(this.#run.lowest, lowest);
    } else this.#finish(cell, result);
    return result;
  }

  #attempt(cell: FormulaCell, position: number): { result: Finished; lowest: number } {
    const outer = this.#run;
    const before = cell.place.position;
    const { work, text } = this.unsettled();
    const run = newRun(position, outer.nesting + outer.depth);
    this.#run = run;
    cell.place.position = position;
    let outcome: EvaluationResult;
    try {
      outcome = cell.engine.calculateFormula(cell);
    } catch (failure) {
      if (!isStackOverflow(failure)) throw failure;
      if (outer.position > 0) throw new CalculateFirst(cell);
      outcome = { value: "#ERROR!", error: true };
    } finally {
      this.#run = outer;
      cell.place.position = before;
    }
    this.unresolvedNames += run.unresolvedNames;
    const now = this.unsettled();
    const result: Finished = {
      value: outcome.value,
      error: outcome.error,
      work: now.work - work,
      text: now.text - text,
      formula: cell.formula,
      reads: run.reads,
      isVolatile: run.isVolatile,
    };
    this.#settle(result);
    return { result, lowest: run.lowest };
  }

  #finish(cell: FormulaCell, result: Finished): void {
    cell.finished = result;
    this.#charged.add(result);
    if (cell.isStored && !result.isVolatile) this.#past.add(cell, result);
  }

  /** The cell is the outermost of a cycle: what was found within it is complete now. */
  #finishCycle(first: FormulaCell, result: Finished, position: number): Finished {
    const within = this.#takeAssumed(position);
    const cells = [first, ...within.map(({ cell }) => cell)];
    let results = [result, ...within.map((assumed) => assumed.result)];
    if (!results.every(isCircular)) results = this.#withoutEachOther(cells, position);
    cells.forEach((cell, index) => {
      // A formula that is only tried out says nothing about the cells of the workbook.
      if (first.isStored || cell === first) this.#finish(cell, results[index]!);
    });
    return results[0]!;
  }

  /**
   * Where a formula of a cycle catches errors, the values depend on the cell that was
   * asked first. So each is calculated again, with all cells of the cycle failing.
   */
  #withoutEachOther(cells: FormulaCell[], position: number): Finished[] {
    try {
      for (;;) {
        for (const { place } of cells) place.position = position;
        const results = cells.map((cell) => this.#attempt(cell, position).result);
        const joined = this.#takeAssumed(position);
        if (joined.length === 0) return results;
        cells.push(...joined.map(({ cell }) => cell));
      }
    } finally {
      for (const { place } of cells) place.position = 0;
    }
  }

  /** Removes the results that lead back to this position or a later one. */
  #takeAssumed(position: number): Assumed[] {
    if (this.#assumed.length === 0) return [];
    const taken = this.#assumed.filter(({ lowest }) => lowest >= position);
    this.#assumed = this.#assumed.filter(({ lowest }) => lowest < position);
    for (const { cell } of taken) cell.assumed = undefined;
    return taken;
  }

  /** A result of an earlier calculation costs what it would cost anew. */
  #chargeAgain(result: Finished): void {
    const waiting = [result];
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      if (this.#charged.has(next)) continue;
      this.#charged.add(next);
      this.#budget.charge(next.work);
      this.#budget.charge(next.text, "text");
      this.#settle(next);
      waiting.push(...next.reads);
    }
  }

  #settle({ work, text }: BudgetLimits): void {
    this.#settled.work += work;
    this.#settled.text += text;
  }

  /** What formulas that are not yet finished have been charged so far. */
  unsettled(): BudgetLimits {
    const { work, text } = this.#budget;
    return { work: work - this.#settled.work, text: text - this.#settled.text };
  }

  #refundTo({ work, text }: BudgetLimits): void {
    const now = this.unsettled();
    this.#budget.refund({ work: now.work - work, text: now.text - text });
  }

  /** Forgets every result. The budget must be reset with it. */
  clear(): void {
    this.#charged.clear();
    this.#settled = { work: 0, text: 0 };
  }
}

function isCircular({ error, value }: Finished): boolean {
  return error && value === "#CIRCULAR!";
}
