// Follows the headings of tables: a formula that names a column still means it when the
// column gets another heading.

import { cellName, parseCellRef } from "../../../formula/cell-address";
import { rewriteFormula } from "../../../formula/formula-scanner";
import { nameKey } from "../../../formula/identifiers";
import { rewriteSheetFormulas } from "../../../formula/rewriting/sheet-formulas";
import {
  tableColumnNames,
  referencedTable,
  type Table,
  workbookTables,
} from "../../../formula/table-references";
import type { StructuredReference } from "../../../formula/types";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { withHeadingTexts } from "./heading-texts";

/** New headings by the keys of the old ones. */
type Renames = ReadonlyMap<string, string>;

/** Tells the cells that an edit writes by their addresses. */
type Written = { has(address: string): boolean };

/** `changed` is the workbook after cells of one worksheet got new contents. */
export function withRenamedHeadings(
  before: WorkbookModel,
  changed: WorkbookModel,
  sheetIndex: number,
  written: Written,
): WorkbookModel {
  const old = before.sheets[sheetIndex];
  if (!old?.tables?.length || !changed.sheets[sheetIndex]) return changed;
  const edited = withHeadingTexts(changed, sheetIndex, written);
  const now = edited.sheets[sheetIndex]!;
  const tables = workbookTables(before.sheets);
  const renames = new Map<Table, Renames>();
  for (const table of tables) {
    const renamed = table.sheet === old && renamedColumns(table, now, written);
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

/**
 * Where a newer list is put over the old one, its columns may stand in another order: then a
 * heading that came with its data goes on to mean that.
 */
function renamedColumns({ sheet, area }: Table, now: WorksheetModel, written: Written): Renames {
  const { start } = area;
  const names = tableColumnNames(now, area);
  const kept = new Set(names.map(nameKey));
  const renamed = new Map<string, string>();
  tableColumnNames(sheet, area).forEach((before, at) => {
    const key = nameKey(before);
    const hasNewData = written.has(cellName(start.row + 1, start.col + at));
    if (names[at] !== before && !(hasNewData && kept.has(key))) renamed.set(key, names[at]!);
  });
  return renamed;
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
