// Everything that refers to cells from anywhere in a workbook: the formulas of cells and rules,
// names, and the sources of summaries. Edits that give cells another place follow it all.

import { rewriteSheetFormulas } from "../../formula/rewriting/sheet-formulas";
import type { PivotSource } from "../model/analysis";
import { withChanges, withEntries } from "../model/with-changes";
import type { WorkbookModel, WorksheetModel } from "../model/workbook-model";
import type { WorkbookName } from "../model/workbook-name";

type Followers = {
  /** A rule has a range, and its formula is written for the first cell of it. */
  formula: (formula: string, sheet: WorksheetModel, cell: string, ruleRange?: string) => string;
  /** The formula of a name. */
  nameFormula: (formula: string, sheet: string) => string;
  /** The range of a name. */
  nameRange: (range: NamedRange) => NamedRange;
  summary: (source: PivotSource) => PivotSource;
};

export type NamedRange = { sheet: string; ref: string };

export function withFollowedReferences(model: WorkbookModel, follow: Followers): WorkbookModel {
  const followSheet = (sheet: WorksheetModel): WorksheetModel => {
    const { pivotSource } = sheet;
    const followed = rewriteSheetFormulas(sheet, (formula, cell, ruleRange) =>
      follow.formula(formula, sheet, cell, ruleRange),
    );
    return pivotSource
      ? withChanges(followed, { pivotSource: follow.summary(pivotSource) })
      : followed;
  };
  const followName = (entry: WorkbookName): WorkbookName => {
    const { formula, ref, sheet } = entry;
    if (formula !== undefined)
      return withChanges(entry, { formula: follow.nameFormula(formula, sheet) });
    return ref === undefined ? entry : withChanges(entry, follow.nameRange({ sheet, ref }));
  };
  const { namedRanges } = model;
  return {
    ...model,
    sheets: model.sheets.map(followSheet),
    ...(namedRanges && { namedRanges: withEntries(namedRanges, followName) }),
  };
}
