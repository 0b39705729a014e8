// Calculates an imported workbook once, to find formulas that would show something
// else here than in the program that wrote them.

import { NS } from "../../../core/office/office-xml";
import { attribute, child, type XmlDocument } from "../../../core/office/xml-tree";
import { isCalculationLimit } from "../../../formula/calculation-budget";
import { createWorkbookEngine } from "../../../formula/calculation/workbook-engine";
import { passSignals } from "../../../formula/calculation-signals";
import { argumentTree } from "../../../formula/formula-tree";
import type { EvaluationResult, WorkbookEngine } from "../../../formula/types";
import { hasLoneRange } from "../../../functions/each-cell";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { arrayFormulas } from "./import-cells";
import type { ImportIssues } from "./import-issues";
import { unreadCells } from "./unread-cells";

const unknownSyntax = "formula syntax or named ranges that are not supported yet";
const aboveLimit = "calculations above the local calculation limit; saved cell values are shown";
const ownResults = "formulas that build on their own results";
const roundedValues = "formulas that calculate with rounded values";

export function checkFormulas(
  { root }: XmlDocument,
  model: WorkbookModel,
  issues: ImportIssues,
): void {
  const settings = child(root, NS.sheet, "calcPr");
  const goesInCircles = ["1", "true"].includes(attribute(settings, "", "iterate"));
  const hasResults = !["1", "true"].includes(attribute(settings, "", "fullCalcOnLoad"));
  const roundsToFormat = ["0", "false"].includes(attribute(settings, "", "fullPrecision"));
  const engine = createWorkbookEngine(model.sheets, model.sheets[0]!.name, model);
  try {
    for (const { name, cells } of model.sheets) {
      const sheet = engine.forSheet(name);
      for (const [address, cell] of Object.entries(cells)) {
        if (!cell.formula) continue;
        const result = sheet.evaluateForImport(cell.formula, address);
        const isNameError = result.error && result.value === "#NAME?";
        // Where the other program didn't know the name either, nothing is different here.
        const isKnown = isNameError && cell.type === "error" && cell.value === "#NAME?";
        const isBroken = result.error && result.value === "#ERROR!";
        const unread = unreadCells(cell.formula);
        const isMisread =
          unread === "other form" ||
          (hasResults && losesResult(cell, result)) ||
          (!issues.has(arrayFormulas) && takesCellOfRange(sheet, cell.formula, result));
        if (isBroken || (result.unresolvedName && !isKnown) || isMisread) issues.add(unknownSyntax);
        if (unread === "too many") issues.add(aboveLimit);
        if (goesInCircles && result.error && result.value === "#CIRCULAR!") issues.add(ownResults);
        if (roundsToFormat) issues.add(roundedValues);
      }
    }
  } catch (failure) {
    if (!isCalculationLimit(failure)) throw failure;
    issues.add(aboveLimit);
  }
}

/**
 * Other programs calculate with texts such as "1:30" or "5%", which are no numbers here,
 * and take one cell where =INDEX(B1:C9,,2) gives a whole column. Only errors that come
 * from wrong values tell: today's date may be in no list any more.
 */
function losesResult({ value, type }: WorksheetCell, { value: now, error }: EvaluationResult) {
  const isStored = value !== undefined && value !== "" && type !== "error";
  return isStored && (error ? now === "#NUM!" || now === "#VALUE!" : typeof now === "object");
}

/**
 * Other programs read =Prices*2 beside a column of prices as the price of the same row.
 * Here it is an error, or a list of all prices, which would take the place of the
 * stored value.
 */
function takesCellOfRange(
  engine: WorkbookEngine,
  formula: string,
  { value, error }: EvaluationResult,
): boolean {
  if (typeof value === "object") return true;
  if (!error) return false;
  try {
    return hasLoneRange(engine, argumentTree(formula.slice(1)), false);
  } catch (failure) {
    passSignals(failure);
    return false; // a formula that isn't understood at all
  }
}
