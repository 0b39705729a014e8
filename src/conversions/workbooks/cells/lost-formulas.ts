// Finds formulas of another program that can't be calculated here as they were there. They
// would replace a good number by an error, so their cells keep the number alone.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { entryNames } from "../../../core/model/entry-names";
import { isCalculationLimit } from "../../../formula/calculation-budget";
import type { WorksheetEngine } from "../../../formula/types";
import { isNotUnderstood } from "../../../workbook/files/import/issues/check-results";
import {
  type FormulaPlace,
  givesOtherResult,
  mapFormulas,
  onStoredResults,
  resultAlone,
} from "../../../workbook/files/import/issues/other-results";
import { unreadReference } from "../../../workbook/files/import/issues/unread-references";
import { ResultFormats } from "../../../workbook/look/result-formats";
import { withoutResults } from "../../../workbook/gate/spare-results";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";

type ArrayCells = readonly ReadonlySet<string>[];

/**
 * `arrayCells` are those of each worksheet that belong to array formulas. `lost` counts
 * formulas. A calculator that comes back has been through all formulas of the model.
 */
export function withoutLostFormulas(
  stored: WorkbookModel,
  arrayCells: ArrayCells,
): { model: WorkbookModel; lost: number; calculated?: WorksheetEngine } {
  const complete = withoutUnwrittenNumbers(stored, arrayCells);
  const calculated = createWorksheetEngine(complete, complete.sheets[0]!.name);
  if (keepsAllFormulas(complete, arrayCells, calculated))
    return { model: complete, lost: 0, calculated };

  // Each formula is tried on the results that were stored. Otherwise one that is lost would
  // take all formulas with it that build on it.
  let { model, lost } = withResults(complete, onStoredResults(complete), arrayCells);
  // What was rounded otherwise may still lead to another result further on.
  for (;;) {
    const calculated = createWorksheetEngine(model, model.sheets[0]!.name);
    const more = withResults(model, calculated);
    if (more.lost === 0) return { model, lost, calculated };
    model = more.model;
    lost += more.lost;
  }
}

/**
 * Where a number stands in a cell for texts, as the total of such cells does, LibreOffice writes
 * an empty text into XLS files. Only the formula still tells that number.
 */
function withoutUnwrittenNumbers(model: WorkbookModel, arrayCells: ArrayCells): WorkbookModel {
  const empty = model.sheets.map(({ cells }, at) =>
    entryNames(cells).filter((address) => {
      const { formula, value } = cells[address]!;
      return formula && value === "" && !arrayCells[at]!.has(address);
    }),
  );
  if (empty.every(({ length }) => length === 0)) return model;
  const calculator = onStoredResults(withoutResults(model, empty));
  const unwritten = model.sheets.map((sheet, at) => {
    const engine = calculator.forSheet(sheet.name);
    return empty[at]!.filter((address) => {
      const cell = sheet.cells[address]!;
      if (unreadReference(cell.formula!)) return false;
      const result = engine.evaluateResult(cell.formula!, address);
      return typeof result.value === "number" && !isNotUnderstood(cell, result);
    });
  });
  return withoutResults(model, unwritten);
}

/** Most workbooks do, and one calculation shows it. */
function keepsAllFormulas(
  model: WorkbookModel,
  arrayCells: ArrayCells,
  calculator: WorksheetEngine,
): boolean {
  if (arrayCells.some(({ size }) => size > 0)) return false;
  try {
    return withResults(model, calculator).lost === 0;
  } catch (failure) {
    if (isCalculationLimit(failure)) return false;
    throw failure;
  }
}

/** Where the calculator finds another result than the stored one, that one stays alone. */
function withResults(
  model: WorkbookModel,
  calculator: WorksheetEngine,
  arrayCells?: ArrayCells,
): { model: WorkbookModel; lost: number } {
  let lost = 0;
  const formats = new ResultFormats(model);
  const sheets = model.sheets.map((sheet, index) => {
    const engine = calculator.forSheet(sheet.name);
    const cells = mapFormulas(sheet.cells, (cell, address) => {
      if (cell.value === undefined) return cell; // without its formula, nothing would be left
      const isInArray = arrayCells?.[index]!.has(address);
      if (!isInArray && showsSameResult({ model, sheet, address }, engine)) return cell;
      lost += 1;
      const format = formats.formatOf(sheet, address, cell.value);
      return { ...resultAlone(cell), ...(format && { format }) };
    });
    return { ...sheet, cells };
  });
  return { model: lost > 0 ? { ...model, sheets } : model, lost };
}

function showsSameResult(place: FormulaPlace, engine: WorksheetEngine): boolean {
  const cell = place.sheet.cells[place.address]!;
  if (unreadReference(cell.formula!)) return false;
  const result = engine.evaluateResult(cell.formula!, place.address);
  return !isNotUnderstood(cell, result) && !givesOtherResult(place, result);
}
