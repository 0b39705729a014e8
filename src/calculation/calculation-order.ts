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
import { CalculatorSignal, isStackOverflow, passSignals } from "../formula/calculation-signals";
import { cellName, type CellRectangle, parseCellRef } from "../formula/cell-address";
import { isWithin, rangeSize } from "../formula/cell-area";
import { deepFormula, Refusal } from "../formula/refusal";
import type { CellList, EvaluationResult, OperandResult } from "../formula/types";
import { refused } from "./failed-formula";
import { type Answer, FinishedCells } from "./finished-cells";
import { SharedRows } from "./shared-rows";
import type {
  BuiltOn,
  CyclePart,
  Finished,
  FormulaCell,
  FormulaPlace,
  Run,
  Token,
  Work,
} from "./work";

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

const nowhere: FormulaPlace = {};

function newRun(number: number, nesting: number): Run {
  return {
    number,
    nesting,
    lowest: Infinity,
    builtOn: [],
    isVolatile: false,
    isWithinList: false,
    depth: 0,
    hasUnknownName: false,
    nameDepth: 0,
    nameVisits: 0,
    names: undefined,
    place: nowhere,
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
  builtOn: [],
  chargedTo: undefined,
  isVolatile: false,
};

/** The clock moves all of a cycle or nothing of it. */
function moveTogether(results: readonly Finished[]): void {
  const isVolatile = results.some((result) => result.isVolatile);
  for (const result of results) result.isVolatile = isVolatile;
}

export class CalculationOrder {
  readonly #budget: CalculationBudget;
  /** Shared by all calculators of an unchanged workbook. */
  readonly #past: FinishedCells;
  /** What depends on the clock or on chance. */
  readonly #present = new FinishedCells();
  readonly #token: Token = {};
  readonly #charged = new Set<Work>(); // what others did, and was charged here too
  readonly #chargedRows = new Map<string, number>(); // how many, by their area
  #cycleParts: CyclePart[] = [];
  #run = newRun(0, 0);
  #begun = 0; // cells, counted
  readonly #tried: FormulaCell[] = []; // calculated in place of the cell's own formula

  constructor(budget: CalculationBudget, past: FinishedCells) {
    this.#budget = budget;
    this.#past = past;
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
    if (reader.number > 0 && reader.builtOn.at(-1) !== result) reader.builtOn.push(result);
    if (result.isVolatile) reader.isVolatile = true;
    return result;
  }

  /**
   * Reads an area with all formulas that ask for it, and gives the rows that are known then. Those
   * that lead back to the formula which asks have no value for others yet, and end the reading.
   *
   * Nothing is shared where a formula is tried out in place of a cell's own: it must find itself
   * there, and not its value.
   */
  readTogether(
    sheetKey: string,
    area: CellRectangle,
    read: (row: number) => OperandResult[],
    { kind = "", isFromEnd = false } = {},
  ): CellList {
    const isTried = this.#tried.some(
      ({ engine, id }) => engine.sheetKey === sheetKey && isWithin(area, parseCellRef(id)!),
    );
    if (isTried || this.#run.number === 0) return { items: [], count: 0 };
    const { rows: height, columns } = rangeSize(area);
    const first = cellName(isFromEnd ? area.end.row : area.start.row, area.start.col);
    const id = `${kind} ${sheetKey}!${first}:${columns}${isFromEnd ? " up" : ""}`;
    const rows = this.#readRows(id, columns, height, read);
    const known = Math.min(rows.count, height);
    if (known > 0) this.#buildOn({ rows, count: known });
    const isVolatile = !rows.areSteady(known);
    if (isVolatile) this.#run.isVolatile = true;
    return { items: rows.items, count: known * columns, id, isVolatile, isFromEnd };
  }

  #readRows(
    id: string,
    width: number,
    height: number,
    read: (row: number) => OperandResult[],
  ): SharedRows {
    const present = this.#present.rows;
    const past = this.#past.rows;
    let rows = present.get(id) ?? past.get(id);
    if (!rows) past.set(id, (rows = new SharedRows(id, width)));
    if (rows.count >= height) return rows;
    const run = this.#run;
    const { builtOn, lowest, isVolatile } = run;
    Object.assign(run, { builtOn: [], lowest: Infinity, isVolatile: false });
    try {
      while (rows.count < height) {
        const row = read(rows.count);
        if (run.lowest < Infinity) break;
        if (run.isVolatile && rows.areSteady()) present.set(id, (rows = rows.forNow()));
        rows.add(row, run.builtOn);
        run.builtOn = [];
      }
    } finally {
      run.builtOn = builtOn.concat(run.builtOn);
      run.lowest = Math.min(run.lowest, lowest);
      run.isVolatile ||= isVolatile;
    }
    return rows;
  }

  /** Does once what several formulas ask of the same cells, without calculating others for it. */
  once<Result>(cells: readonly CellList[], name: string, work: () => Result): Result {
    if (cells.some(({ id }) => id === undefined)) return work();
    const { answers } = cells.some((list) => list.isVolatile) ? this.#present : this.#past;
    const key = `${cells.map(({ id, count }) => `${id}:${count}`).join()} ${name}`;
    let answer = answers.get(key);
    if (!answer) answers.set(key, (answer = this.#answer(work)));
    this.#buildOn(answer);
    if ("failure" in answer.outcome) throw answer.outcome.failure;
    return answer.outcome.result as Result;
  }

  #answer(find: () => unknown): Answer {
    const run = this.#run;
    const { builtOn } = run;
    run.builtOn = [];
    try {
      const { result, work, text } = this.#budget.apart(() => {
        try {
          return { result: find() };
        } catch (failure) {
          if (!(failure instanceof Refusal)) passSignals(failure);
          return { failure };
        }
      });
      return { outcome: result, work, text, builtOn: run.builtOn, chargedTo: undefined };
    } finally {
      run.builtOn = builtOn;
    }
  }

  #buildOn(work: BuiltOn): void {
    this.#chargeOnce(work);
    this.#run.builtOn.push(work);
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
          for (const { result } of this.#takeCycleParts(cycleParts)) this.#budget.unsettle(result);
          next.cell.inPlaceOf.number = next.number;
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
    const before = this.#cycleParts.findLastIndex((part) => part.number < number);
    const parts = this.#takeCycleParts(before + 1);
    if (parts.length > 0) moveTogether([result, ...parts.map((part) => part.result)]);
    this.#finish(cell, result);
    // A formula that is only tried out says nothing about the cells of the workbook.
    for (const part of parts) if (cell.isStored) this.#finish(part.cell, part.result);
    return result;
  }

  #attempt(cell: FormulaCell, number: number): { result: Finished; lowest: number } {
    const outer = this.#run;
    const before = cell.inPlaceOf.number;
    const run = newRun(number, outer.nesting + outer.depth);
    this.#run = run;
    cell.inPlaceOf.number = number;
    if (cell.inPlaceOf !== cell) this.#tried.push(cell);
    let attempt: BudgetLimits & { result: EvaluationResult };
    try {
      attempt = this.#budget.apart(() => cell.engine.calculateFormula(cell));
    } catch (failure) {
      if (!isStackOverflow(failure)) throw failure;
      if (outer.number > 0) throw new CalculateFirst(cell);
      attempt = { result: refused(new Refusal(deepFormula)), work: 0, text: 0 };
    } finally {
      this.#run = outer;
      cell.inPlaceOf.number = before;
      if (cell.inPlaceOf !== cell) this.#tried.pop();
    }
    const { value, error, refusal } = attempt.result;
    const result: Finished = {
      value,
      error,
      refusal,
      work: attempt.work,
      text: attempt.text,
      formula: cell.formula,
      builtOn: run.builtOn,
      hasUnknownName: run.hasUnknownName,
      chargedTo: this.#token,
      isVolatile: run.isVolatile,
    };
    this.#budget.settle(result);
    return { result, lowest: run.lowest };
  }

  #finish(cell: FormulaCell, result: Finished): void {
    cell.finished = result;
    if (cell.isStored && !result.isVolatile) this.#past.add(cell, result);
  }

  #takeCycleParts(from: number): CyclePart[] {
    if (this.#cycleParts.length === from) return [];
    const taken = this.#cycleParts.splice(from);
    for (const { cell } of taken) cell.partOfCycle = undefined;
    return taken;
  }

  #fromPast(cell: FormulaCell): Finished | undefined {
    const result = cell.isStored ? this.#past.find(cell) : undefined;
    if (result) {
      this.#chargeOnce(result);
      cell.finished = result;
    }
    return result;
  }

  /** Work of an earlier calculation costs what it would cost anew. */
  #chargeOnce(work: BuiltOn): void {
    const waiting = [work];
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const uncharged = this.#uncharged(next);
      if (!uncharged) continue;
      this.#budget.settle(uncharged);
      for (const part of uncharged.builtOn) waiting.push(part);
    }
  }

  /** What is left to be charged for this, which counts as charged from now on. */
  #uncharged(work: BuiltOn): Work | undefined {
    if ("rows" in work) {
      const { rows, count } = work;
      const charged = this.#chargedRows.get(rows.id) ?? 0;
      if (charged >= count) return undefined;
      this.#chargedRows.set(rows.id, count);
      return rows.workOn(charged, count);
    }
    if (work.chargedTo === this.#token || this.#charged.has(work)) return undefined;
    this.#charged.add(work);
    return work;
  }
}
