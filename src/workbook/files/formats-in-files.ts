// Formulas without a number format show their results like the cells that they read. No other
// program does so in a file: there, each formula needs a format of its own.

import { entryNames } from "../../core/model/entry-names";
import type { WorksheetEngine } from "../../formula/types";
import type { ResultFormats } from "../look/result-formats";
import type { WorksheetCell, WorksheetModel } from "../model/workbook-model";

/** The worksheet as it is written. */
export function withShownFormats(
  sheet: WorksheetModel,
  formats: ResultFormats,
  engine: WorksheetEngine,
): WorksheetModel {
  const formatOf = (cell: WorksheetCell, address: string) => {
    const { formula, format } = cell;
    // Most formulas need not be calculated for it.
    if (!formula || !formats.takesFormat(sheet, address)) return format;
    const result = engine.forSheet(sheet.name).evaluate(formula, address);
    return formats.formatOf(sheet, address, result);
  };
  const changed: WorksheetModel["cells"] = {};
  for (const address of entryNames(sheet.cells)) {
    const cell = sheet.cells[address]!;
    const format = formatOf(cell, address);
    if (format !== cell.format) changed[address] = { ...cell, ...(format && { format }) };
  }
  const isSame = Object.keys(changed).length === 0;
  return isSame ? sheet : { ...sheet, cells: { ...sheet.cells, ...changed } };
}
