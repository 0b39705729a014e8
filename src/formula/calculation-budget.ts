// What one calculation may cost. Everything that calculates charges the budget as
// it goes, so that a workbook that would take too long stops with one sentence
// instead of hanging the process. Once a charge fails, every later one fails too.

export type BudgetLimits = {
  work: number; // units: cells read, function calls, steps of loops
  text: number; // characters read and built
};

export type CalculationStatus = BudgetLimits & { limited: boolean; limits: BudgetLimits };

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

export class CalculationBudget {
  readonly limits: Readonly<BudgetLimits>;
  #work = 0;
  #text = 0;
  #limited = false;

  constructor({ work = largest.work, text = largest.text }: Partial<BudgetLimits> = {}) {
    if (!isCeiling(work, largest.work) || !isCeiling(text, largest.text))
      throw new Error("Invalid calculation budget.");
    this.limits = Object.freeze({ work, text });
  }

  get work(): number {
    return this.#work;
  }

  get text(): number {
    return this.#text;
  }

  get limited(): boolean {
    return this.#limited;
  }

  reset(): void {
    this.#work = 0;
    this.#text = 0;
    this.#limited = false;
  }

  check(): void {
    if (this.#limited) throw new WorkbookCalculationLimitError();
  }

  /** A charge that fails adds nothing. One that is no whole number counts as too large. */
  charge(amount = 1, kind: keyof BudgetLimits = "work"): void {
    if (!this.#limited && Number.isSafeInteger(amount) && amount >= 0) {
      if (kind === "work" && amount <= this.limits.work - this.#work) {
        this.#work += amount;
        return;
      }
      if (kind === "text" && amount <= this.limits.text - this.#text) {
        this.#text += amount;
        return;
      }
    }
    this.#limited = true;
    throw new WorkbookCalculationLimitError();
  }

  /** Takes back what an attempt has charged that was abandoned and starts again. */
  refund({ work, text }: BudgetLimits): void {
    this.#work -= work;
    this.#text -= text;
  }

  snapshot(): CalculationStatus {
    return {
      limited: this.#limited,
      work: this.#work,
      text: this.#text,
      limits: { ...this.limits },
    };
  }
}

function isCeiling(value: number, most: number): boolean {
  return Number.isSafeInteger(value) && value >= 1 && value <= most;
}
