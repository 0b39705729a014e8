// Writes out what a formula means by its place alone, so that it means the same from any other
// one: the table and the row in which it stands, and the names that only its worksheet sees.

import { rewriteFormula, quotedSheet } from "../../../formula/formula-scanner";
import { type CellsMove, goesAlong } from "../../../formula/rewriting/moved-cells";
import { tableReferenceAddress, type FormulaPlace } from "../../../formula/rewriting/table-address";
import { type Table, workbookTables } from "../../../formula/table-references";
import type { StructuredReference } from "../../../formula/types";
import type { WorkbookModel } from "../../model/workbook-model";
import { findNamedRange } from "../../names/find-name";
import { replaceNames } from "../../names/rewrite-names";

/** For formulas that go along with moved cells, which may take a whole table with them. */
export function formulaForAnyPlace(model: WorkbookModel, move: CellsMove) {
  const tables = workbookTables(model.sheets);
  const isTaken = ({ sheet, area }: Table) => sheet.name === move.sheet && goesAlong(move, area);

  function tableText(reference: StructuredReference, written: string, place: FormulaPlace) {
    try {
      const { table, address } = tableReferenceAddress(tables, place, reference);
      if (isTaken(table)) return undefined;
      if (reference.selector === "row" && move.rows !== 0) return address;
      return reference.name ? undefined : table.name + written;
    } catch {
      return undefined; // it meant nothing before, and keeps meaning nothing
    }
  }

  return (formula: string, place: FormulaPlace): string => {
    const text = formula.includes("[")
      ? rewriteFormula(formula, {
          table: (reference, start) =>
            tableText(reference, formula.slice(start, start + reference.length), place),
        })
      : formula;
    if (move.toSheet === move.sheet || !model.namedRanges) return text;
    return replaceNames(model, text, move.sheet, (entry, name, isQualified) =>
      isQualified || entry === findNamedRange(model, move.toSheet, name)
        ? undefined
        : quotedSheet(move.sheet) + name,
    );
  };
}
