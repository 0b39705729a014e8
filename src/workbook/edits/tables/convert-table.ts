// Turns a table into a plain range: its cells stay, and every formula of the workbook
// that refers to it gets addresses instead.

import type { WorkbookModel } from "../../model/workbook-model";
import { rewriteFormula } from "../../../formula/formula-scanner";
import { rewriteSheetFormulas } from "../../../formula/rewriting/sheet-formulas";
import { tableReferenceAddress, type FormulaPlace } from "../../../formula/rewriting/table-address";
import { workbookTables } from "../../../formula/table-references";

export function convertTableToRange(
  model: WorkbookModel,
  sheetIndex: number,
  tableIndex: number,
): WorkbookModel {
  const converted = model.sheets[sheetIndex]?.tables?.[tableIndex];
  if (!converted) throw new Error("Choose a table to convert.");
  const tables = workbookTables(model.sheets);

  function withAddresses(formula: string, place: FormulaPlace): string {
    if (!formula.includes("[")) return formula;
    return rewriteFormula(formula, {
      table(reference) {
        try {
          const { table, address } = tableReferenceAddress(tables, place, reference);
          return table.name === converted!.name ? address : undefined;
        } catch {
          return undefined; // it meant nothing before, and keeps meaning nothing
        }
      },
    });
  }

  const sheets = model.sheets.map((sheet) =>
    rewriteSheetFormulas(sheet, (formula, cell, ruleRange) =>
      withAddresses(formula, { sheet: sheet.name, cell, isRule: !!ruleRange }),
    ),
  );
  const sheet = sheets[sheetIndex]!;
  const rest = sheet.tables!.filter((table) => table !== converted);
  return { ...model, sheets: sheets.with(sheetIndex, { ...sheet, tables: rest }) };
}
