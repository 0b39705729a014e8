// A formula may give something else here than the program that saved it has stored. The window shows
// what it gives here, and one sentence tells where.

import { entryNames } from "../../../core/model/entry-names";
import type { EvaluationResult, WorksheetEngine } from "../../../formula/types";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";

export function remarkOnResults({ sheets }: WorkbookModel, engine: WorksheetEngine): string {
  for (const { name, cells } of sheets) {
    const calculator = engine.forSheet(name);
    for (const address of entryNames(cells)) {
      const cell = cells[address]!;
      if (cell.formula && isOther(cell, calculator.evaluateResult(cell.formula, address)))
        return `Some formulas gave other results in the program that this workbook comes from, the first in ${name}!${address}.`;
    }
  }
  return "";
}

const largestRounding = 1e-6; // each program adds in its own order

function isOther(
  { value: stored }: WorksheetCell,
  { value, isVolatile }: EvaluationResult,
): boolean {
  const theirs = stored === "" ? NaN : Number(stored); // none for texts and errors
  if (isVolatile || Number.isNaN(theirs)) return false;
  return !(Math.abs(Number(value) - theirs) <= largestRounding * Math.max(1, Math.abs(theirs)));
}
