// Finds formulas that would show something else here than in the program that wrote
// them. The first edit calculates the whole workbook anew, and nobody would notice which
// results changed. So everything is calculated once while the workbook opens.

import { createWorkbookEngine } from "../../../../calculation/workbook-engine";
import { entryNames, knownEntryValues } from "../../../../core/model/entry-names";
import type { Steps } from "../../../../core/model/steps";
import { NS } from "../../../../core/office/office-xml";
import { child, type XmlDocument } from "../../../../core/office/xml/xml-tree";
import { isCalculationLimit } from "../../../../formula/calculation-budget";
import type { EvaluationResult, WorkbookEngine } from "../../../../formula/types";
import type { WorkbookModel, WorksheetCell } from "../../../model/workbook-model";
import { isOff, isOn } from "../../native-attributes";
import type { ImportIssues } from "./import-issues";
import { unreadReference } from "./unread-references";

/**
 * To be called when the cells have been read: array formulas are known by then. Gives the
 * calculator, which knows all results, unless there were too many.
 */
export function* checkResults(
  { root }: XmlDocument,
  model: WorkbookModel,
  issues: ImportIssues,
): Steps<WorkbookEngine | undefined> {
  const settings = child(root, NS.sheet, "calcPr");
  const repeatsCycles = isOn(settings, "iterate");
  const roundsValues = isOff(settings, "fullPrecision");
  // Where nothing is stored yet, nothing can be lost. Array formulas give lists anyway.
  const hasResults =
    !isOn(settings, "fullCalcOnLoad") && !issues.has("shared, array, or dynamic-array formulas");

  function check(cell: WorksheetCell, formula: string, result: ImportResult) {
    if (isNotUnderstood(cell, result) || (hasResults && losesResult(cell, result)))
      issues.add("formula syntax or named ranges that are not supported yet");
    const unread = unreadReference(formula);
    if (unread) issues.add(unread);
    if (repeatsCycles && isError(result, "#CIRCULAR!"))
      issues.add("formulas that build on their own results");
    if (roundsValues) issues.add("formulas that calculate with rounded values");
  }

  const engine = createWorkbookEngine(model.sheets, model.sheets[0]!.name, model);
  try {
    for (const { name, cells } of model.sheets) {
      const sheet = engine.forSheet(name);
      let calculated = 0;
      const addresses = entryNames(cells);
      const records = knownEntryValues(cells);
      for (let place = 0; place < addresses.length; place++) {
        const address = addresses[place]!;
        const cell = records?.[place] ?? cells[address]!;
        if (!cell.formula) continue;
        check(cell, cell.formula, sheet.evaluateForImport(cell.formula, address));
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

type ImportResult = ReturnType<WorkbookEngine["evaluateForImport"]>;

function isError({ value, error }: EvaluationResult, name: string): boolean {
  return error && value === name;
}

export function isNotUnderstood(cell: WorksheetCell, result: ImportResult): boolean {
  if (isError(result, "#ERROR!")) return true;
  // Where the other program didn't know the name either, nothing is different here.
  const wasUnknown = cell.type === "error" && cell.value === "#NAME?";
  return result.unresolvedName && !(wasUnknown && isError(result, "#NAME?"));
}

/**
 * Other programs calculate with texts such as "1:30" or "5%", which are no numbers here,
 * and take the cell of the same row where =Prices*2 or =INDEX(B1:C9,,2) means a column.
 * Only errors that come from wrong values tell: today's date may be in no list any more.
 */
export function losesResult({ value, type }: WorksheetCell, result: EvaluationResult): boolean {
  if (value === undefined || value === "" || type === "error") return false;
  if (result.error) return isError(result, "#NUM!") || isError(result, "#VALUE!");
  return typeof result.value === "object";
}
