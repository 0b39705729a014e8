// Holds new cell contents against the validation rules of their worksheet. Each check may
// cost as much as if it were the only one, however many cells were pasted.

import { createWorkbookEngine } from "../../../formula/calculation/workbook-engine";
import { dataRange, isWithin, parseCellRef } from "../../../formula/cell-address";
import type { WorkbookEngine } from "../../../formula/types";
import { cellValidationMessage, validationEvaluator } from "../../look/entry-check";
import type { WorkbookModel } from "../../model/workbook-model";

/** The cells already hold what was entered. The first one that breaks its rule is named. */
export function checkEntries(
  model: WorkbookModel,
  sheetIndex: number,
  addresses: Iterable<string>,
): void {
  const sheet = model.sheets[sheetIndex];
  const rules = (sheet.validations ?? []).map((rule) => ({ rule, area: dataRange(rule.ref) }));
  if (rules.length === 0) return;
  let engine: WorkbookEngine | undefined;
  for (const address of addresses) {
    const cell = parseCellRef(address)!;
    const found = rules.find(({ area }) => isWithin(area, cell));
    if (!found) continue;
    // The new calculator knows the results so far, and has its budget still whole.
    engine = createWorkbookEngine(model.sheets, sheet.name, model, { after: engine });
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
