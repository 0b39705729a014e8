// Finds formulas of another program that can't be calculated here. They would replace a good number
// by an error, so their cells keep the number alone.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import type { WorksheetEngine } from "../../../formula/types";
import { isNotUnderstood } from "../../../workbook/files/import/issues/check-formulas";
import { mapFormulas } from "../../../workbook/gate/spare-results";
import { ResultFormats } from "../../../workbook/look/result-formats";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";

/**
 * `arrayCells` are those of each worksheet that belong to array formulas. `lost` counts
 * formulas. A calculator that comes back has been through all formulas of the model.
 */
export function withoutLostFormulas(
  model: WorkbookModel,
  arrayCells: readonly ReadonlySet<string>[],
): { model: WorkbookModel; lost: number; calculated?: WorksheetEngine } {
  const calculated = createWorksheetEngine(model, model.sheets[0]!.name);
  const formats = new ResultFormats(model);
  let lost = 0;
  const sheets = model.sheets.map((sheet, at) => {
    const engine = calculated.forSheet(sheet.name);
    const cells = mapFormulas(sheet.cells, (cell, address) => {
      const { formula, ...alone } = cell;
      if (cell.value === undefined) return cell; // without its formula, nothing would be left
      const isInArray = arrayCells[at]!.has(address);
      if (!isInArray && !isNotUnderstood(cell, engine.evaluateResult(formula!, address)))
        return cell;
      lost += 1;
      const format = formats.formatOf(sheet, address, cell.value);
      return { ...alone, ...(format && { format }) };
    });
    return { ...sheet, cells };
  });
  return lost > 0 ? { model: { ...model, sheets }, lost } : { model, lost, calculated };
}
