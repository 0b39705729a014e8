// Finds formulas of another program that can't be calculated here as they were there. They
// would replace a good number by an error, so their cells keep the number alone.

import { createWorkbookEngine } from "../../../calculation/workbook-engine";
import { entryNames, rememberEntryNames } from "../../../core/model/entry-names";
import { isCalculationLimit } from "../../../formula/calculation-budget";
import type { WorkbookEngine } from "../../../formula/types";
import { isNotUnderstood, losesResult } from "../../../workbook/files/import/issues/check-results";
import { unreadReference } from "../../../workbook/files/import/issues/unread-references";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";

type Cells = Record<string, WorksheetCell>;

type ArrayCells = readonly ReadonlySet<string>[];

/**
 * `arrayCells` are those of each worksheet that belong to array formulas. `lost` counts
 * formulas. A calculator that comes back has been through all formulas of the model.
 */
export function withoutLostFormulas(
  model: WorkbookModel,
  arrayCells: ArrayCells,
): { model: WorkbookModel; lost: number; calculated?: WorkbookEngine } {
  const calculated = createWorkbookEngine(model.sheets, model.sheets[0]!.name, model);
  if (keepsAllFormulas(model, arrayCells, calculated)) return { model, lost: 0, calculated };

  // Each formula is tried on the results that were stored. Otherwise one that is lost would
  // take all formulas with it that build on it.
  const results = model.sheets.map((sheet) => ({
    ...sheet,
    cells: mapFormulas(sheet.cells, resultAlone),
  }));
  const engine = createWorkbookEngine(results, results[0]!.name, model);
  let lost = 0;
  const sheets = model.sheets.map((sheet, index) => {
    const onResults = engine.forSheet(sheet.name);
    const cells = mapFormulas(sheet.cells, (cell, address) => {
      if (!arrayCells[index]!.has(address) && showsSameResult(cell, address, onResults))
        return cell;
      lost += 1;
      return resultAlone(cell);
    });
    return { ...sheet, cells };
  });
  return { model: lost > 0 ? { ...model, sheets } : model, lost };
}

/** Most workbooks do, and one calculation shows it. */
function keepsAllFormulas(
  { sheets }: WorkbookModel,
  arrayCells: ArrayCells,
  calculator: WorkbookEngine,
): boolean {
  if (arrayCells.some(({ size }) => size > 0)) return false;
  try {
    return sheets.every(({ name, cells }) => {
      const engine = calculator.forSheet(name);
      for (const address of entryNames(cells))
        if (cells[address]!.formula && !showsSameResult(cells[address]!, address, engine))
          return false;
      return true;
    });
  } catch (failure) {
    if (isCalculationLimit(failure)) return false;
    throw failure;
  }
}

function showsSameResult(cell: WorksheetCell, address: string, engine: WorkbookEngine): boolean {
  if (unreadReference(cell.formula!)) return false;
  const result = engine.evaluateForImport(cell.formula!, address);
  if (cell.type === "error" && typeof result.value === "object") return false;
  if (hasNumberInText(cell.formula!) && result.value !== cell.value) return false;
  return !isNotUnderstood(cell, result) && !losesResult(cell, result);
}

/** Criteria such as ">5%" or "<1/2/2024" are numbers in other programs, and texts here. */
function hasNumberInText(formula: string): boolean {
  return /(?:COUNT|SUM|AVERAGE)IFS?\(/i.test(formula) && numberInText.test(formula);
}

const numberInText = /"[<>=]*\s*\d+(?:[.,]\d+)*(?:%|[/:-]\d)/;

function resultAlone({ formula: _, ...cell }: WorksheetCell): WorksheetCell {
  return cell;
}

function mapFormulas(
  cells: Cells,
  change: (cell: WorksheetCell, address: string) => WorksheetCell,
): Cells {
  const changed: Cells = {};
  const addresses = entryNames(cells);
  for (const address of addresses) {
    const cell = cells[address]!;
    changed[address] = cell.formula ? change(cell, address) : cell;
  }
  rememberEntryNames(changed, addresses);
  return changed;
}
