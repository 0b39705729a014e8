// The address that can take the place of a table reference.

import { parseCellRef } from "../cell-address";
import { quotedSheet } from "../formula-scanner";
import { pointText } from "../formula-text";
import {
  referencedColumns,
  referencedRows,
  referencedTable,
  type Table,
} from "../table-references";
import type { StructuredReference } from "../types";

/** Where a formula stands. A rule's formula stands in the first cell of the rule's range. */
export type FormulaPlace = { sheet: string; cell: string; isRule?: boolean };

/**
 * The table that a reference means and its cells as a fixed address. In a rule, which
 * also holds for the cells below, the formula's own row stays relative. Fails like
 * `tableReferenceRange`.
 */
export function tableReferenceAddress(
  tables: readonly Table[],
  place: FormulaPlace,
  reference: StructuredReference,
): { table: Table; address: string } {
  const cell = parseCellRef(place.cell);
  const table = referencedTable(tables, place.sheet, cell, reference);
  const columns = referencedColumns(table, reference);
  const isOwnRow = reference.selector === "row" && !!place.isRule && !!cell;
  const [top, bottom] = isOwnRow
    ? [cell.row, cell.row]
    : referencedRows(table.area, reference.selector, cell);

  const lock = { lockColumn: true, lockRow: !isOwnRow };
  const first = pointText({ row: top, col: columns.first, ...lock });
  const last = pointText({ row: bottom, col: columns.last, ...lock });
  const address = quotedSheet(table.sheet.name) + (first === last ? first : `${first}:${last}`);
  return { table, address };
}
