// Follows defined names through formulas. A use counts for the name that the formula's
// worksheet sees under it, so namesakes of other worksheets are left alone.

import { rewriteFormula, skipSpace, wordEnd } from "../../formula/formula-scanner";
import { identifierWhole, reservedWorkbookName } from "../../formula/identifiers";
import type { WorkbookName } from "../model/workbook-name";
import { findNamedRange, type NamedWorkbook } from "./find-name";

/**
 * The formula with the renamed names in it. `sheet` is the worksheet that it belongs to,
 * or empty for the formula of a name.
 */
export function rewriteNameFormula(
  model: Pick<NamedWorkbook, "namedRanges">,
  formula: string,
  sheet: string,
  changes: ReadonlyMap<WorkbookName, string>,
): string {
  return replaceNames(model, formula, sheet, (entry) => entry && changes.get(entry));
}

/**
 * Asks for the text of every use of a name, also of one that is defined nowhere. Without
 * a text the use stays as it is. A sheet before the name stays in any case.
 */
export function replaceNames(
  model: Pick<NamedWorkbook, "namedRanges">,
  formula: string,
  sheet: string,
  textOf: (
    entry: WorkbookName | undefined,
    name: string,
    isQualified: boolean, // by the sheet before it
  ) => string | undefined,
): string {
  /** The name that starts here, as seen from a worksheet. */
  function replaced(from: string, start: number, isQualified: boolean) {
    const end = wordEnd(formula, start);
    const name = formula.slice(start, end);
    const isName =
      identifierWhole.test(name) &&
      !reservedWorkbookName(name) &&
      formula[skipSpace(formula, end)] !== "("; // that would be a function
    const text = isName && textOf(findNamedRange(model, from, name), name, isQualified);
    return { end, text: text || name };
  }

  return rewriteFormula(formula, {
    word: (start) => replaced(sheet, start, false),
    sheet(from, start, end) {
      const name = replaced(from, end, true);
      return { end: name.end, text: formula.slice(start, end) + name.text };
    },
  });
}
