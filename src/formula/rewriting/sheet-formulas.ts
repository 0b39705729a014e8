// Rewrites all formulas of a worksheet: those of its cells and those of its rules.

import type { ConditionalFormatRule, ValidationRule } from "../../workbook/model/data-rules";
import type { WorksheetCell, WorksheetModel } from "../../workbook/model/workbook-model";
import { withChanges, withEntries } from "../../workbook/model/with-changes";

/** `cell` is where the formula stands. That of a rule is written for the first cell of its range. */
type FormulaRewrite = (formula: string, cell: string, ruleRange?: string) => string;

/** Shares every record in which nothing changes, up to the worksheet itself. */
export function rewriteSheetFormulas(
  sheet: WorksheetModel,
  rewrite: FormulaRewrite,
): WorksheetModel {
  const { cells, validations, conditionalFormats } = sheet;
  const rewriteRule = <Rule extends ValidationRule | ConditionalFormatRule>(rule: Rule): Rule => {
    if (!("formula" in rule) || !rule.formula) return rule;
    const formula = rewrite(rule.formula, rule.ref.split(":")[0]!, rule.ref);
    return formula === rule.formula ? rule : { ...rule, formula };
  };
  return withChanges(sheet, {
    cells: rewriteCells(cells, rewrite),
    ...(validations && { validations: withEntries(validations, rewriteRule) }),
    ...(conditionalFormats && { conditionalFormats: withEntries(conditionalFormats, rewriteRule) }),
  });
}

function rewriteCells(
  cells: Record<string, WorksheetCell>,
  rewrite: FormulaRewrite,
): Record<string, WorksheetCell> {
  let changed: Record<string, WorksheetCell> | undefined;
  for (const address in cells) {
    const cell = cells[address]!;
    if (!cell.formula) continue;
    const formula = rewrite(cell.formula, address);
    if (formula !== cell.formula) (changed ??= { ...cells })[address] = { ...cell, formula };
  }
  return changed ?? cells;
}
