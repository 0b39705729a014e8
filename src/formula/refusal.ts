// What the calculator can't calculate as people mean it. A refusal ends the formula, and no
// function turns it into a value: IFERROR(…,0) would hide it behind a number that looks
// right. The cell shows an error, and one sentence tells the person why.

import { type WorksheetError, worksheetFailure } from "./values/worksheet-errors";

export const severalValues =
  "A range stands where one value belongs. Calculate with each cell beside it.";
export const comparedRange = "A function can't compare a range. Use COUNTIFS or SUMIFS.";
export const wholeLines = "Name the cells, such as A1:A500.";
export const tooManyCells = "Name up to 100,000 cells, such as A1:A500.";
export const severalWorksheets = "Name the cells of one worksheet, and add up the results.";
export const deepFormula = "Put parts of this formula into cells of their own.";

/** What the cell shows. For all else it is "#ERROR!". */
const errors = new Map<string, WorksheetError>([
  [severalValues, "#VALUE!"],
  [tooManyCells, "#NUM!"],
  [severalWorksheets, "#REF!"],
]);

export class Refusal extends Error {
  constructor(
    readonly reason: string,
    readonly isOfOtherCell = false,
  ) {
    super(errors.get(reason) ?? "#ERROR!");
  }

  /** For the formulas that read the refused cell. All of them lead to the first one. */
  readFrom(cell: () => string): Error {
    if (errors.has(this.reason)) return worksheetFailure(this.message);
    if (this.isOfOtherCell) return this;
    return new Refusal(`${cell()} has an error. Select that cell to see why.`, true);
  }
}

export function refuse(reason: string): never {
  throw new Refusal(reason);
}
