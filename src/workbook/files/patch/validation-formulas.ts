// Writes the formulas of lists of choices that follow renamed worksheets and names.

import { NS } from "../../../core/office/office-xml";
import {
  child,
  elements,
  setText,
  textContent,
  type XmlDocument,
} from "../../../core/office/xml/xml-tree";
import { writeOoxmlFormula } from "../../../formula/rewriting/ooxml-formula";
import type { ValidationRule } from "../../model/data-rules";
import type { WorksheetModel } from "../../model/workbook-model";

/**
 * Undefined for a missing rule as well as for one without a formula, so that two such rules count
 * as unchanged.
 */
const formulaOf = (rule: ValidationRule | undefined) =>
  rule && "formula" in rule ? rule.formula : undefined;

export function patchImportedValidationFormulas(
  worksheet: XmlDocument,
  source: Pick<WorksheetModel, "validations">,
  edited: Pick<WorksheetModel, "validations">,
): void {
  // Rules have no identity but their position, in both models and in the XML.
  const [before, after] = [source.validations ?? [], edited.validations ?? []];
  const changed = before.flatMap((rule, at) =>
    formulaOf(rule) === formulaOf(after[at]) ? [] : [at],
  );
  // Comes before the counts are compared, so a worksheet without changed formulas is left alone
  // even if they differ.
  if (changed.length === 0) return;
  const rules = elements(child(worksheet.root, NS.sheet, "dataValidations"));
  // With unequal counts, a position could point at another rule's element, and the formula would
  // land there.
  if (rules.length !== before.length || after.length !== before.length)
    throw new Error("Imported validation identities changed.");
  for (const at of changed) {
    const element = child(rules[at], NS.sheet, "formula1");
    const formula = formulaOf(after[at]);
    if (!element || typeof formula !== "string")
      throw new Error("Imported validation source is unavailable.");
    // An equals sign goes in front only where the old text began with one, so the part keeps its
    // own form.
    const start = textContent(element).trim().startsWith("=") ? "=" : "";
    setText(element, start + writeOoxmlFormula(formula));
  }
}
