// Finds formulas that can't be calculated here. Everything is calculated once while the workbook
// opens, which also shows whether it takes too long.

import { createWorksheetEngine } from "../../../../calculation/worksheet-engine";
import { entryNames, knownEntryValues } from "../../../../core/model/entry-names";
import type { Steps } from "../../../../core/model/steps";
import { isCalculationLimit } from "../../../../formula/calculation-budget";
import type { EvaluationResult, WorksheetEngine } from "../../../../formula/types";
import type { WorkbookModel, WorksheetCell } from "../../../model/workbook-model";
import type { ImportIssues } from "./import-issues";

/**
 * Gives the calculator, which knows all results, unless there were too many. `iterates` tells that
 * other programs find numbers where formulas lead back to themselves: here they are errors, and a
 * save would put those in their place.
 */
export function* checkFormulas(
  model: WorkbookModel,
  issues: ImportIssues,
  iterates: boolean,
): Steps<WorksheetEngine | undefined> {
  const engine = createWorksheetEngine(model, model.sheets[0]!.name);
  try {
    for (const { name, cells } of model.sheets) {
      const calculator = engine.forSheet(name);
      let calculated = 0;
      const addresses = entryNames(cells);
      const records = knownEntryValues(cells);
      for (let place = 0; place < addresses.length; place++) {
        const address = addresses[place]!;
        const cell = records?.[place] ?? cells[address]!;
        if (!cell.formula) continue;
        const result = calculator.evaluateResult(cell.formula, address);
        if (isNotUnderstood(cell, result) || (iterates && result.value === "#CIRCULAR!"))
          issues.add("formula syntax or named ranges that are not supported yet");
        if (++calculated % betweenPauses === 0) yield;
      }
      yield;
    }
    return engine;
  } catch (failure) {
    if (!isCalculationLimit(failure)) throw failure;
    issues.add("calculations above the local calculation limit; saved cell values are shown");
    return undefined;
  }
}

/** So many formulas take a few milliseconds. The model is on its way to the page meanwhile. */
const betweenPauses = 300;

function isNotUnderstood(
  { type, value: stored }: WorksheetCell,
  { refusal, value, hasUnknownName }: EvaluationResult,
): boolean {
  if (refusal) return type !== "error" || value === "#ERROR!"; // an error isn't lost
  // Where the other program didn't know the name either, nothing is different here.
  return !!hasUnknownName && !(type === "error" && stored === "#NAME?" && value === "#NAME?");
}
