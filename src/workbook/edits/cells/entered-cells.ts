// Puts into cells what people typed or pasted. New formulas get a number format, all follow the headings
// of tables that got other names, and the validation rules of the worksheet are asked.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { dataRange, parseCellRef } from "../../../formula/cell-address";
import { isWithin } from "../../../formula/cell-area";
import type { WorksheetEngine } from "../../../formula/types";
import { cellValidationMessage, validationEvaluator } from "../../look/entry-check";
import type { WorkbookModel } from "../../model/workbook-model";
import { withRenamedHeadings } from "../tables/renamed-headings";
import { withoutEnteredCut } from "./cut-cells";
import { withFormulaFormats } from "./formula-format";
import { type ChangedCells, withCells } from "./with-cells";

/** Refuses them all for the first one that breaks its rule, and names it. */
export function withEnteredCells(
  model: WorkbookModel,
  sheetIndex: number,
  entered: ChangedCells,
): WorkbookModel {
  const followed = withUncheckedCells(model, sheetIndex, entered);
  checkEntries(followed, sheetIndex, entered.keys());
  return followed;
}

/** The same without asking the validation rules. */
export function withUncheckedCells(
  model: WorkbookModel,
  sheetIndex: number,
  entered: ChangedCells,
): WorkbookModel {
  const cells = withFormulaFormats(model, sheetIndex, entered);
  const edited = withoutEnteredCut(withCells(model, sheetIndex, cells), sheetIndex, entered);
  return withRenamedHeadings(model, edited, sheetIndex, entered);
}

/**
 * Asks the validation rules of these cells. Each check may cost as much as if it were the only
 * one, however many cells were pasted.
 */
export function checkEntries(
  model: WorkbookModel,
  sheetIndex: number,
  addresses: Iterable<string>,
): void {
  const sheet = model.sheets[sheetIndex];
  const rules = (sheet.validations ?? []).map((rule) => ({ rule, area: dataRange(rule.ref) }));
  if (rules.length === 0) return;
  let engine: WorksheetEngine | undefined;
  for (const address of addresses) {
    const cell = parseCellRef(address)!;
    const found = rules.find(({ area }) => isWithin(area, cell));
    if (!found) continue;
    // The new calculator knows the results so far, and has its budget still whole.
    engine = createWorksheetEngine(model, sheet.name, { after: engine });
    const { formula, value } = sheet.cells[address] ?? {};
    const message = cellValidationMessage(
      { ...sheet, validations: [found.rule] },
      address,
      formula ? engine.evaluate(formula, address) : value,
      validationEvaluator(engine),
    );
    if (message) throw new Error(`${address}: ${message}`);
  }
}
