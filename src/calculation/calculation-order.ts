// Decides when which cell's formula is calculated. Formulas ask for the cells they
// read, and each is calculated on the way, once. Whatever cell is asked first, the
// values and the charges are the same:
//
// - Chains of any length work. Where formulas nest too deeply for the call stack,
//   the cell that was reached is calculated first, on an empty stack, and what
//   waits for it starts again. The abandoned attempts leave no charge.
// - Cells that lead back to themselves are a cycle, and each fails for the others. Only
//   a formula that catches errors has a value there.

import type { BudgetLimits, CalculationBudget } from "../formula/calculation-budget";
import { CalculatorSignal, isStackOverflow } from "../formula/calculation-signals";
import { deepFormula, Refusal } from "../formula/refusal";
import type { EvaluationResult, FormulaValue } from "../formula/types";
import type { WorkbookName } from "../workbook/model/workbook-name";
import { refused } from "./failed-formula";
import type { FinishedCells } from "./finished-cells";
import type { ZezavavEngine } from "./zezavav-engine";

/** A formula at a cell. */
export class FormulaCell {
  number = 0; // counted as calculations begin; 0 while it isn't being calculated
  isScouted = false;
  finished: Finished | undefined = undefined;
  partOfCycle: CyclePart | undefined = undefined;
  /** The cell's own formula, where this one is only tried out. */
  readonly inPlaceOf: FormulaCell;

  constructor(
    readonly engine: ZezavavEngine,
    readonly id: string, // the address, or "validation:" and the address
    readonly formula: string,
    readonly isStored: boolean,
    inPlaceOf?: FormulaCell,
  ) {
    this.inPlaceOf = inPlaceOf ?? this;
  }
}

/**
 * Thrown where formulas read each other too deeply for the call stack. The
 * outermost call calculates the cell on an empty stack and then starts again, so a
 * long chain of cells gives the same values wherever it is entered.
 */
class CalculateFirst extends CalculatorSignal {
  constructor(readonly cell: FormulaCell) {
    super();
  }
}

/** A result that stands, but that no other cell may read before its cycle is complete. */
type CyclePart = { cell: FormulaCell; number: number; lowest: number; result: Finished };

/** An empty object that stands for a calculation, so that results don't keep all of it alive. */
export type Token = object;

/** What came of a formula, and what the calculation was charged for it alone. */
export type Finished = EvaluationResult &
  BudgetLimits & {
    readonly formula: string;
    readonly reads: readonly Finished[]; // other formulas whose results it used
    readonly unresolvedNames: number;
    readonly chargedTo: Token | undefined;
    /** The calculation that it holds for, when it depends on the clock or on chance. */
    readonly moment: Token | undefined;
  };

/** One formula while it is being calculated. Every limit in here holds for that formula alone. */
export type Run = {
  readonly number: number; // of its cell; 0 for what is asked from outside
  readonly nesting: number; // expressions on the call stack below it
  lowest: number; // the first cell that it has led back to
  reads: Finished[] | undefined;
  isVolatile: boolean;
  isWithinList: boolean; // see FunctionEngine
  depth: number; // of expressions within each other
  unresolvedNames: number;
  nameDepth: number;
  nameVisits: number;
  names: Map<WorkbookName, NameResults> | undefined; // made when the formula uses one
  place: FormulaPlace;
};

/** Results of a defined name and its uses under calculation, by the cell that uses it. */
export type NameResults = { finished: Map<string, FormulaValue>; active: Set<string> };

/** Where references without a sheet or a "$" are seen from. */
type FormulaPlace = {
  readonly currentCell?: string;
  readonly name?: { caller: string; isQualified: boolean }; // the use of a defined name
};

const nowhere: FormulaPlace = {};

function newRun(number: number, nesting: number): Run {
  return {
    number,
    nesting,
    lowest: Infinity,
    reads: undefined,
    isVolatile: false,
    isWithinList: false,
    depth: 0,
    unresolvedNames: 0,
    nameDepth: 0,
    nameVisits: 0,
    names: undefined,
    place: nowhere,
  };
}

// A formula may add 128 expressions of its own before it reads the next cell.
const deepestNesting = 100;

const nothing: readonly Finished[] = [];

/** Stands for several results at once, for those who read them together. */
function together(reads: readonly Finished[], chargedTo: Token): Finished {
  return { ...circular, value: 0, error: false, reads, chargedTo };
}

const circular: Finished = {
  value: "#CIRCULAR!",
  error: true,
  work: 0,
  text: 0,
  formula: "",
  reads: nothing,
  unresolvedNames: 0,
  chargedTo: undefined,
  moment: undefined,
};

type OrderOptions = {
  past: FinishedCells;
  moment: Token; // shared with the scout
  /** Offered every cell at which the call stack became too deep. It may calculate its result into the past. */
  scout?: (cell: FormulaCell) => void;
};

export class CalculationOrder {
  readonly #budget: CalculationBudget;
  readonly #options: OrderOptions;
  #token: Token = {};
  #charged = new Set<Finished>(); // results of others that were charged here too
  #settled: BudgetLimits = { work: 0, text: 0 }; // charges of finished formulas
  #cycleParts: CyclePart[] = [];
  #run = newRun(0, 0);
  #begun = 0; // cells, counted
  #tried = 0; // formulas that are calculated in place of a cell's own
  unresolvedNames = 0;

  constructor(budget: CalculationBudget, options: OrderOptions) {
    this.#budget = budget;
    this.#options = options;
  }

  get run(): Run {
    return this.#run;
  }

  /** Names are calculated anew for each formula, and for each expression asked from outside. */
  beginExpression(): void {
    const run = this.#run;
    run.nameVisits = 0;
    run.names = undefined;
  }

  /** The result of a formula for whoever asks, another formula or a caller. */
  result(cell: FormulaCell): Finished {
    const isFinished = cell.finished && cell.inPlaceOf.number === 0;
    const result = isFinished ? cell.finished! : this.#unfinished(cell);
    const reader = this.#run;
    if (reader.number > 0) {
      if (!reader.reads) reader.reads = [result];
      else if (reader.reads.at(-1) !== result) reader.reads.push(result);
    }
    if (result.moment) reader.isVolatile = true;
    return result;
  }

  /**
   * Reads many cells. Gives a record that stands for all their formulas, unless some of them
   * aren't finished for good.
   */
  readTogether<Result>(read: () => Result): { result: Result; formulas: Finished | undefined } {
    const run = this.#run;
    const { reads, lowest, isVolatile } = run;
    Object.assign(run, { reads: undefined, lowest: Infinity, isVolatile: false });
    try {
      const result = read();
      const formulas = together(run.reads ?? nothing, this.#token);
      const isFinal =
        run.number > 0 && run.lowest === Infinity && !run.isVolatile && !this.#isTrying;
      return { result, formulas: isFinal ? formulas : undefined };
    } finally {
      run.reads = reads && run.reads ? [...reads, ...run.reads] : (reads ?? run.reads);
      run.lowest = Math.min(run.lowest, lowest);
      run.isVolatile ||= isVolatile;
    }
  }

  /** Whether what was read together may be read again. It then costs the same. */
  readAgain(formulas: Finished): boolean {
    if (this.#isTrying) return false;
    this.#chargeAgain(formulas);
    if (formulas.reads.length > 0) (this.#run.reads ??= []).push(formulas);
    return true;
  }

  /** While a formula is tried out in place of a cell's own, others may read neither. */
  get #isTrying(): boolean {
    return this.#tried > 0;
  }

  #unfinished(cell: FormulaCell): Finished {
    const reader = this.#run;
    const back = cell.inPlaceOf.number || cell.partOfCycle?.lowest;
    if (back) {
      reader.lowest = Math.min(reader.lowest, back);
      return circular;
    }
    const earlier = this.#fromPast(cell);
    if (earlier) return earlier;
    if (reader.number === 0) return this.#outermost(cell);
    if (reader.nesting + reader.depth > deepestNesting) throw new CalculateFirst(cell);
    return this.#calculate(cell, ++this.#begun);
  }

  #outermost(cell: FormulaCell): Finished {
    const waiting = [{ cell, number: ++this.#begun, lowest: Infinity }];
    try {
      for (;;) {
        const next = waiting.at(-1)!;
        const unsettled = this.unsettled();
        const cycleParts = this.#cycleParts.length;
        try {
          const result =
            this.#fromPast(next.cell) ?? this.#calculate(next.cell, next.number, next.lowest);
          next.cell.inPlaceOf.number = 0;
          waiting.pop();
          const reader = waiting.at(-1);
          if (!reader) return result;
          reader.lowest = Math.min(reader.lowest, next.cell.partOfCycle?.lowest ?? Infinity);
        } catch (signal) {
          if (!(signal instanceof CalculateFirst)) throw signal;
          for (const { result } of this.#takeCycleParts(cycleParts)) this.#settle(result, -1);
          this.#refundTo(unsettled);
          next.cell.inPlaceOf.number = next.number;
          if (cell.isStored) this.#options.scout?.(signal.cell);
          if (!this.#fromPast(signal.cell))
            waiting.push({ cell: signal.cell, number: ++this.#begun, lowest: Infinity });
        }
      }
    } finally {
      for (const { cell } of waiting) cell.inPlaceOf.number = 0;
      this.#takeCycleParts(0);
    }
  }

  /** `known` is the first cell that earlier attempts have led back to. */
  #calculate(cell: FormulaCell, number: number, known = Infinity): Finished {
    const attempt = this.#attempt(cell, number);
    const { result } = attempt;
    const lowest = Math.min(attempt.lowest, known);
    if (lowest < number) {
      cell.partOfCycle = { cell, number, lowest, result };
      this.#cycleParts.push(cell.partOfCycle);
      this.#run.lowest = Math.min(this.#run.lowest, lowest);
      return circular;
    }
    this.#finish(cell, result);
    const before = this.#cycleParts.findLastIndex((part) => part.number < number);
    // A formula that is only tried out says nothing about the cells of the workbook.
    for (const part of this.#takeCycleParts(before + 1))
      if (cell.isStored) this.#finish(part.cell, part.result);
    return result;
  }

  #attempt(cell: FormulaCell, number: number): { result: Finished; lowest: number } {
    const outer = this.#run;
    const before = cell.inPlaceOf.number;
    const { work, text } = this.unsettled();
    const run = newRun(number, outer.nesting + outer.depth);
    this.#run = run;
    cell.inPlaceOf.number = number;
    if (cell.inPlaceOf !== cell) this.#tried++;
    let outcome: EvaluationResult;
    try {
      outcome = cell.engine.calculateFormula(cell);
    } catch (failure) {
      if (!isStackOverflow(failure)) throw failure;
      if (outer.number > 0) throw new CalculateFirst(cell);
      outcome = refused(new Refusal(deepFormula));
    } finally {
      this.#run = outer;
      cell.inPlaceOf.number = before;
      if (cell.inPlaceOf !== cell) this.#tried--;
    }
    const now = this.unsettled();
    const result: Finished = {
      value: outcome.value,
      error: outcome.error,
      refusal: outcome.refusal,
      work: now.work - work,
      text: now.text - text,
      formula: cell.formula,
      reads: run.reads ?? nothing,
      unresolvedNames: run.unresolvedNames,
      chargedTo: this.#token,
      moment: run.isVolatile ? this.#options.moment : undefined,
    };
    this.#settle(result);
    this.unresolvedNames += result.unresolvedNames;
    return { result, lowest: run.lowest };
  }

  #finish(cell: FormulaCell, result: Finished): void {
    cell.finished = result;
    if (cell.isStored) this.#options.past.add(cell, result);
  }

  #takeCycleParts(from: number): CyclePart[] {
    if (this.#cycleParts.length === from) return [];
    const taken = this.#cycleParts.splice(from);
    for (const { cell } of taken) cell.partOfCycle = undefined;
    return taken;
  }

  #fromPast(cell: FormulaCell): Finished | undefined {
    const { past, moment } = this.#options;
    const result = cell.isStored ? past.find(cell, moment) : undefined;
    if (result) {
      this.#chargeAgain(result);
      cell.finished = result;
    }
    return result;
  }

  /** A result of an earlier calculation costs what it would cost anew. */
  #chargeAgain(result: Finished): void {
    const waiting = [result];
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      if (next.chargedTo === this.#token || this.#charged.has(next)) continue;
      this.#charged.add(next);
      this.#budget.charge(next.work);
      this.#budget.charge(next.text, "text");
      this.#settle(next);
      this.unresolvedNames += next.unresolvedNames;
      for (const read of next.reads) waiting.push(read);
    }
  }

  #settle({ work, text }: BudgetLimits, sign: 1 | -1 = 1): void {
    this.#settled.work += sign * work;
    this.#settled.text += sign * text;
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

  /** Begins anew with a budget that was reset. */
  clear(): void {
    this.#token = {};
    this.#charged.clear();
    this.#settled = { work: 0, text: 0 };
  }
}
