// Writes a formula as workbook files hold it: without "=", newer functions with their
// prefix, and table references in the one form that other programs read.

import type { WorksheetModel } from "../../workbook/model/workbook-model";
import { parseCellRef } from "../cell-address";
import { rewriteFormula, skipSpace } from "../formula-scanner";
import { withoutFilePrefix } from "../identifiers";
import { tableReferenceAddress, type FormulaPlace } from "./table-address";
import {
  headingText,
  referencedColumns,
  referencedTable,
  workbookTables,
} from "../table-references";
import type { StructuredReference } from "../types";

const prefixed = new Set(
  "ISFORMULA FORMULATEXT CONCAT IFNA IFS RANK.EQ STDEV.P STDEV.S SWITCH TEXTJOIN VAR.P VAR.S XLOOKUP XMATCH".split(
    " ",
  ),
);

/** Where the formula will stand, among all sheets of its workbook. */
export type OoxmlPlace = FormulaPlace & { sheets: readonly WorksheetModel[] };

/** Without a place, table references are written as they were typed. */
export function writeOoxmlFormula(formula: string, place?: OoxmlPlace): string {
  const text = String(formula).replace(/^=/, "");
  return rewriteFormula(text, {
    word(start, end) {
      const name = withoutFilePrefix(text.slice(start, end)).toUpperCase();
      const isCall = prefixed.has(name) && text[skipSpace(text, end)] === "(";
      return isCall ? { end, text: `_xlfn.${name}` } : undefined;
    },
    table: place && ((reference) => tableReferenceText(reference, place)),
  });
}

/**
 * A reference that means nothing stays as it was typed, since a later table may give
 * it a meaning. Rules can't hold it: programs refuse files with table references there.
 */
function tableReferenceText(reference: StructuredReference, place: OoxmlPlace): string | undefined {
  try {
    const tables = workbookTables(place.sheets);
    if (place.isRule) return tableReferenceAddress(tables, place, reference).address;

    const table = referencedTable(tables, place.sheet, parseCellRef(place.cell), reference);
    const columns = referencedColumns(table, reference);
    const heading = (column: number) =>
      headingText(table.sheet, table.area.start.row, column).replaceAll("'", "''");
    const first = heading(columns.first);
    switch (reference.selector) {
      case "all":
        return `${table.name}[[#All],[${first}]]`;
      case "headers":
        return `${table.name}[[#Headers],[${first}]]`;
      case "row":
        return `${table.name}[[#This Row],[${first}]]`;
      case "data":
        return columns.first === columns.last
          ? `${table.name}[${first}]`
          : `${table.name}[[${first}]:[${heading(columns.last)}]]`;
    }
  } catch {
    return place.isRule ? "#REF!" : undefined;
  }
}
