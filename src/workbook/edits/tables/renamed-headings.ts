// Follows the headings of tables: a formula that names a column still means it when the
// column gets another heading.

import { parseCellRef } from "../../../formula/cell-address";
import { rewriteFormula } from "../../../formula/formula-scanner";
import { nameKey } from "../../../formula/identifiers";
import { rewriteSheetFormulas } from "../../../formula/rewriting/sheet-formulas";
import {
  headingText,
  referencedTable,
  structuredReference,
  type Table,
  workbookTables,
} from "../../../formula/table-references";
import type { StructuredReference } from "../../../formula/types";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";

/** New headings by the keys of the old ones. */
type Renames = ReadonlyMap<string, string>;

/** `edited` is the workbook after cells of one worksheet got new contents. */
export function withRenamedHeadings(
  before: WorkbookModel,
  edited: WorkbookModel,
  sheetIndex: number,
): WorkbookModel {
  const [old, now] = [before.sheets[sheetIndex], edited.sheets[sheetIndex]];
  if (!old?.tables?.length || !now) return edited;
  const tables = workbookTables(before.sheets);
  const renames = new Map<Table, Renames>();
  for (const table of tables) {
    const renamed = table.sheet === old && renamedHeadings(table, now);
    if (renamed && renamed.size > 0) renames.set(table, renamed);
  }
  if (renames.size === 0) return edited;

  const renamesFor = (reference: StructuredReference, sheet: string, cell: string) => {
    try {
      return renames.get(referencedTable(tables, sheet, parseCellRef(cell), reference));
    } catch {
      return undefined; // it meant nothing before
    }
  };
  const sheets = edited.sheets.map((sheet) =>
    rewriteSheetFormulas(sheet, (formula, cell) => {
      if (!formula.includes("[")) return formula;
      return rewriteFormula(formula, {
        table(reference, start) {
          const renamed = renamesFor(reference, sheet.name, cell);
          return renamed && withHeadings(formula.slice(start, start + reference.length), renamed);
        },
      });
    }),
  );
  return { ...edited, sheets };
}

/** Columns that change places, as in a newer list pasted over the old one, keep their headings. */
function renamedHeadings({ sheet, area }: Table, now: WorksheetModel): Renames {
  const { start, end } = area;
  const columns = Array.from({ length: end.col - start.col + 1 }, (_, at) => start.col + at);
  const headings = columns.map((col) => headingText(now, start.row, col));
  const kept = new Set(headings.map(nameKey));
  const renamed = new Map<string, string>();
  columns.forEach((col, at) => {
    const key = nameKey(headingText(sheet, start.row, col));
    const heading = headings[at]!;
    if (!kept.has(key) && canBeNamed(heading)) renamed.set(key, heading);
  });
  return renamed;
}

/** Formulas have no way to write some headings, such as those with brackets or tabs. */
function canBeNamed(heading: string): boolean {
  return !/[\0-\x1f]/.test(heading) && structuredReference(`[${heading}]`)?.first === heading;
}

function withHeadings(reference: string, renamed: Renames): string {
  return reference.replace(
    /(\[@?)([^[\]]+)(?=\])/g,
    (written, bracket: string, heading: string) => {
      const key = nameKey(heading);
      const found = renamed.get(key) ?? renamed.get(key.replaceAll("''", "'"));
      return found === undefined ? written : bracket + found;
    },
  );
}
