// What can't follow inserted or deleted rows and columns may be out of sight. So the refusal
// names it.

import { validateAnalysis } from "../../analysis/validate-analysis";
import type { WorksheetModel } from "../../model/workbook-model";
import { validateSheetData } from "../../rules/sheet-data";

export function naming<Result>(part: string, follow: () => Result): Result {
  try {
    return follow();
  } catch (failure) {
    throw new Error(`${part} is in the way: ${(failure as Error).message}`);
  }
}

/**
 * To be asked of people's edits: what got another range must still be a chart, a table or a rule.
 * Macros may take it away later.
 */
export function checkMovedParts(
  before: WorksheetModel,
  { name, cells, charts = [], tables = [], conditionalFormats = [] }: WorksheetModel,
): void {
  const check = (parts: Pick<WorksheetModel, "charts" | "tables">) =>
    validateAnalysis({ kind: "workbook", sheets: [{ name, cells, ...parts }] });
  for (const chart of charts)
    if (!before.charts?.includes(chart))
      naming(`The chart “${chart.name}”`, () => check({ charts: [chart] }));
  for (const table of tables)
    if (!before.tables?.includes(table))
      naming(`The table “${table.name}”`, () => check({ tables: [table] }));
  for (const rule of conditionalFormats)
    if (!before.conditionalFormats?.includes(rule))
      naming(ruleName(rule), () => validateSheetData({ conditionalFormats: [rule] }));
}

export const ruleName = ({ ref }: { ref: string }) => `The rule for ${ref}`;
