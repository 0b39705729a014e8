// Follows worksheets that get new names.

import { quotedSheet, rewriteFormula } from "../formula-scanner";
import { nameKey } from "../identifiers";

/** By the key of the old name. Worksheets can exchange their names. */
export type SheetRenames = ReadonlyMap<string, string>;

/** The formula with new names before its references, always in quotes. */
export function renameSheets(formula: string, renames: SheetRenames): string {
  if (renames.size === 0 || !formula.includes("!")) return formula;
  return rewriteFormula(formula, {
    sheet(sheet, _start, end) {
      const renamed = renames.get(nameKey(sheet));
      return renamed === undefined ? undefined : { end, text: quotedSheet(renamed) };
    },
  });
}
