// What the calculator can't calculate as people mean it. A refusal ends the formula, and no
// function turns it into a value: IFERROR(…,0) would hide it behind a number that looks
// right. The cell shows "#ERROR!", and one sentence tells the person why.

export class Refusal extends Error {
  constructor(
    readonly reason: string,
    private readonly isOfOtherCell = false,
  ) {
    super("#ERROR!");
  }

  /** For the formulas that read the refused cell. All of them lead to the first one. */
  readFrom(cell: () => string): Refusal {
    if (this.isOfOtherCell) return this;
    return new Refusal(`${cell()} has an error. Select that cell to see why.`, true);
  }
}

export const severalValues =
  "A range stands where one value belongs. Calculate with each cell beside it.";
export const comparedRange = "A function can't compare a range. Use COUNTIFS or SUMIFS.";
export const wholeLines = "Name the cells, such as A1:A500.";
export const tooManyCells = "Name up to 100,000 cells, such as A1:A500.";
export const severalWorksheets = "Name the cells of one worksheet, and add up the results.";
export const deepFormula = "Put parts of this formula into cells of their own.";

export function refuse(reason: string): never {
  throw new Refusal(reason);
}
