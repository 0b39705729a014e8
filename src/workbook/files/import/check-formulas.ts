// Calculates an imported workbook once, to find formulas that would show something
// else here than in the program that wrote them.

import { NS } from "../../../core/office/office-xml";
import { attribute, child, type XmlDocument } from "../../../core/office/xml-tree";
import { isCalculationLimit } from "../../../formula/calculation-budget";
import { createWorkbookEngine } from "../../../formula/calculation/workbook-engine";
import type { EvaluationResult } from "../../../formula/types";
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
          (hasResults && !issues.has(arrayFormulas) && losesResult(cell, result));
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
 * and take the cell of the same row where =Prices*2 or =INDEX(B1:C9,,2) means a column.
 * Only errors that come from wrong values tell: today's date may be in no list any more.
 */
function losesResult({ value, type }: WorksheetCell, { value: now, error }: EvaluationResult) {
  const isStored = value !== undefined && value !== "" && type !== "error";
  return isStored && (error ? now === "#NUM!" || now === "#VALUE!" : typeof now === "object");
}
