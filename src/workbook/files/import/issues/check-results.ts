// Finds formulas that would show something else here than in the program that wrote
// them. The first edit calculates the whole workbook anew, and nobody would notice which
// results changed. So everything is calculated once while the workbook opens.

import { createWorksheetEngine } from "../../../../calculation/worksheet-engine";
import { entryNames, knownEntryValues } from "../../../../core/model/entry-names";
import type { Steps } from "../../../../core/model/steps";
import { NS } from "../../../../core/office/office-xml";
import { child, type XmlDocument } from "../../../../core/office/xml/xml-tree";
import { isCalculationLimit } from "../../../../formula/calculation-budget";
import type { EvaluationResult, WorksheetEngine } from "../../../../formula/types";
import { UnreadableFormula } from "../../../../formula/unreadable-formula";
import type { WorkbookModel, WorksheetCell } from "../../../model/workbook-model";
import { isOff, isOn } from "../../native-attributes";
import type { ImportIssues } from "./import-issues";
import { type FormulaPlace, givesOtherResult, onStoredResults } from "./other-results";
import { unreadReference } from "./unread-references";

/** Some files say so themselves. */
export function hasOldResults({ root }: XmlDocument): boolean {
  const settings = child(root, NS.sheet, "calcPr");
  return isOn(settings, "fullCalcOnLoad") || isOff(settings, "calcCompleted");
}

/**
 * To be called when the cells have been read: array formulas are known by then. Gives the
 * calculator, which knows all results, unless there were too many.
 */
export function* checkResults(
  { root }: XmlDocument,
  model: WorkbookModel,
  issues: ImportIssues,
  areOld: boolean,
): Steps<WorksheetEngine | undefined> {
  const settings = child(root, NS.sheet, "calcPr");
  const repeatsCycles = isOn(settings, "iterate");
  const roundsValues = isOff(settings, "fullPrecision");
  // Array formulas give lists anyway.
  const hasResults =
    !areOld && !roundsValues && !issues.has("shared, array, or dynamic-array formulas");
  const others: FormulaPlace[] = [];

  function check(place: FormulaPlace, cell: WorksheetCell, result: EvaluationResult) {
    const unread = unreadReference(cell.formula!);
    if (unread) issues.add(unread);
    else if (hasResults && isRefused(result) && givesOtherResult(place, result)) others.push(place);
    else if (isNotUnderstood(cell, result)) issues.add(unknownSyntax);
    else if (repeatsCycles && isError(result, "#CIRCULAR!"))
      issues.add("formulas that build on their own results");
    else if (hasResults && givesOtherResult(place, result)) others.push(place);
    if (roundsValues) issues.add("formulas that calculate with rounded values");
  }

  const engine = createWorksheetEngine(model, model.sheets[0]!.name);
  try {
    for (const sheet of model.sheets) {
      const { name, cells } = sheet;
      const calculator = engine.forSheet(name);
      let calculated = 0;
      const addresses = entryNames(cells);
      const records = knownEntryValues(cells);
      for (let place = 0; place < addresses.length; place++) {
        const address = addresses[place]!;
        const cell = records?.[place] ?? cells[address]!;
        if (!cell.formula) continue;
        const result = calculator.evaluateResult(cell.formula, address);
        check({ model, sheet, address }, cell, result);
        if (++calculated % betweenPauses === 0) yield;
      }
      yield;
    }
    // What isn't understood has been named, and other results come of it.
    if (others.length > 0 && !notUnderstood.some((issue) => issues.has(issue))) {
      const { sheet, address } = firstCause(others);
      issues.add(`formulas that give other results here, the first in ${sheet.name}!${address}`);
    }
    return engine;
  } catch (failure) {
    if (!isCalculationLimit(failure)) throw failure;
    issues.add("calculations above the local calculation limit; saved cell values are shown");
    return undefined;
  }
}

const unknownSyntax = "formula syntax or named ranges that are not supported yet";
const notUnderstood = [unknownSyntax, "formulas outside the supported function set"] as const;

/** So many formulas take a few milliseconds. The model is on its way to the page meanwhile. */
const betweenPauses = 300;

/** All that builds on a wrong result is wrong too, and may stand before it. */
function firstCause(places: FormulaPlace[]): FormulaPlace {
  const engine = onStoredResults(places[0]!.model);
  const cause = places.find((place) => {
    const { formula } = place.sheet.cells[place.address]!;
    const result = engine.forSheet(place.sheet.name).evaluateResult(formula!, place.address);
    return givesOtherResult(place, result);
  });
  return cause ?? places[0]!;
}

function isError({ value, error }: EvaluationResult, name: string): boolean {
  return error && value === name;
}

/** The formula is understood, but calculated in another way than here. */
function isRefused({ refusal }: EvaluationResult): boolean {
  return refusal !== undefined && !(refusal instanceof UnreadableFormula);
}

export function isNotUnderstood(cell: WorksheetCell, result: EvaluationResult): boolean {
  if (isRefused(result)) return cell.type !== "error"; // where it was one, nothing is lost
  if (isError(result, "#ERROR!")) return true;
  // Where the other program didn't know the name either, nothing is different here.
  const wasUnknown = cell.type === "error" && cell.value === "#NAME?";
  return !!result.hasUnknownName && !(wasUnknown && isError(result, "#NAME?"));
}
