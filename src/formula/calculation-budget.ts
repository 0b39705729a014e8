// What one calculation may cost. Everything that calculates charges the budget as
// it goes, so that a workbook that would take too long stops with one sentence
// instead of hanging the process. Once a charge fails, every later one fails too.
//
// A unit of work stands for about half a microsecond: reading a cell, or calling a function.
// `npm run bench -- calculation-lists` shows what units take. Loops over cells that were read
// before have shorter steps, of which many make a unit.

export type BudgetLimits = {
  work: number; // units
  text: number; // characters read and built
};

/** Such as comparing two numbers, or adding one. */
const stepsInUnit = 64;

const largest: BudgetLimits = { work: 1_000_000, text: 16_000_000 };

const limitCode = "WORKBOOK_CALCULATION_LIMIT";

/** The one failure that never becomes a worksheet error: it ends the whole calculation. */
export class WorkbookCalculationLimitError extends Error {
  override readonly name = "WorkbookCalculationLimitError";
  readonly code = limitCode;

  constructor() {
    super(
      "Calculation paused because this workbook exceeds the local calculation limit. The original file is unchanged.",
    );
  }
}

/** Goes by the code, so that errors from other processes count too. */
export function isCalculationLimit(error: unknown): boolean {
  return (error as { code?: unknown } | null | undefined)?.code === limitCode;
}

/**
 * What a formula is charged counts for good once it is finished. So an attempt that is given up
 * and starts again costs nothing, and the verdict is the same in whatever order formulas come.
 */
export class CalculationBudget {
  readonly limits: Readonly<BudgetLimits>;
  #finishedWork = 0;
  #finishedText = 0;
  #work = 0; // of the formula that is being calculated
  #text = 0;
  #steps = 0; // that make no unit yet
  #limited = false;

  constructor({ work = largest.work, text = largest.text }: Partial<BudgetLimits> = {}) {
    if (!isCeiling(work, largest.work) || !isCeiling(text, largest.text))
      throw new Error("Invalid calculation budget.");
    this.limits = Object.freeze({ work, text });
  }

  get work(): number {
    return this.#finishedWork + this.#work;
  }

  get text(): number {
    return this.#finishedText + this.#text;
  }

  get limited(): boolean {
    return this.#limited;
  }

  reset(): void {
    this.#finishedWork = 0;
    this.#finishedText = 0;
    this.#work = 0;
    this.#text = 0;
    this.#steps = 0;
    this.#limited = false;
  }

  check(): void {
    if (this.#limited) throw new WorkbookCalculationLimitError();
  }

  /** A charge that fails adds nothing. One that is no whole number counts as too large. */
  charge(amount = 1, kind: keyof BudgetLimits = "work"): void {
    if (!this.#limited && Number.isSafeInteger(amount) && amount >= 0) {
      if (kind === "work" && amount <= this.limits.work - this.work) {
        this.#work += amount;
        return;
      }
      if (kind === "text" && amount <= this.limits.text - this.text) {
        this.#text += amount;
        return;
      }
    }
    this.#limited = true;
    throw new WorkbookCalculationLimitError();
  }

  /** Steps of one formula count together. What is left of a unit in the end is free. */
  chargeSteps(steps: number): void {
    this.#steps += steps;
    if (this.#steps < stepsInUnit) return;
    this.charge(Math.floor(this.#steps / stepsInUnit));
    this.#steps %= stepsInUnit;
  }

  /** Calculates something of its own, such as another formula, and gives what it was charged. */
  apart<Result>(calculate: () => Result): BudgetLimits & { result: Result } {
    const [work, text, steps] = [this.#work, this.#text, this.#steps];
    this.#work = 0;
    this.#text = 0;
    this.#steps = 0;
    try {
      const result = calculate();
      return { result, work: this.#work, text: this.#text };
    } finally {
      this.#work = work;
      this.#text = text;
      this.#steps = steps;
    }
  }

  /** Counts what is finished. */
  settle({ work, text }: BudgetLimits): void {
    if (work > this.limits.work - this.work || text > this.limits.text - this.text) {
      this.#limited = true;
      throw new WorkbookCalculationLimitError();
    }
    this.#finishedWork += work;
    this.#finishedText += text;
  }

  /** Takes back what was finished and has to be done again. */
  unsettle({ work, text }: BudgetLimits): void {
    this.#finishedWork -= work;
    this.#finishedText -= text;
  }
}

function isCeiling(value: number, most: number): boolean {
  return Number.isSafeInteger(value) && value >= 1 && value <= most;
}
