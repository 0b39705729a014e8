// Turns a table into a plain range: its cells stay, and every formula of the workbook
// that refers to it gets addresses instead.

import type { ConditionalFormatRule, ValidationRule } from "../workbook/model/data-rules";
import type {
  WorkbookModel,
  WorksheetCell,
  WorksheetModel,
} from "../workbook/model/workbook-model";
import { rewriteFormula } from "./formula-scanner";
import { tableReferenceAddress, type FormulaPlace } from "./table-address";
import { workbookTables } from "./table-references";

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

  function convertSheet(sheet: WorksheetModel, index: number): WorksheetModel {
    const rewritten = {
      ...sheet,
      cells: convertCells(sheet.cells, (formula, cell) =>
        withAddresses(formula, { sheet: sheet.name, cell }),
      ),
    };
    const convertRule = <Rule extends ConditionalFormatRule | ValidationRule>(rule: Rule): Rule => {
      if (!("formula" in rule) || !rule.formula) return rule;
      const place = { sheet: sheet.name, cell: rule.ref.split(":")[0]!, isRule: true };
      return { ...rule, formula: withAddresses(rule.formula, place) };
    };
    if (sheet.conditionalFormats)
      rewritten.conditionalFormats = sheet.conditionalFormats.map(convertRule);
    if (sheet.validations) rewritten.validations = sheet.validations.map(convertRule);
    if (index === sheetIndex) rewritten.tables = sheet.tables!.filter((it) => it !== converted);
    return rewritten;
  }

  return { ...model, sheets: model.sheets.map(convertSheet) };
}

/** Shares every cell, and the whole record, where nothing changes. */
function convertCells(
  cells: Record<string, WorksheetCell>,
  convert: (formula: string, address: string) => string,
): Record<string, WorksheetCell> {
  let changed: Record<string, WorksheetCell> | undefined;
  for (const [address, cell] of Object.entries(cells)) {
    if (!cell.formula) continue;
    const formula = convert(cell.formula, address);
    if (formula !== cell.formula) (changed ??= { ...cells })[address] = { ...cell, formula };
  }
  return changed ?? cells;
}
