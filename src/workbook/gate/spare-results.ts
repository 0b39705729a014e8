// The formulas of an imported workbook bring their last results along. That is more than the
// formulas alone, as our own workbooks have them, so a large one would fit before an export and
// not after it.

import { entryNames, rememberEntryNames } from "../../core/model/entry-names";
import type { Steps } from "../../core/model/steps";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../model/workbook-model";
import { largestModel, type CheckedCells } from "../validate-workbook";
import { sizeSteps } from "./model-size";

/** Drops the results of a workbook that has no room for them: they are calculated anyway. */
export function* withoutSpareResults(
  model: WorkbookModel,
  { sizes }: CheckedCells,
): Steps<WorkbookModel> {
  const { bytes } = yield* sizeSteps(model, sizes);
  return bytes <= largestModel ? model : withoutResults(model);
}

export function withoutResults(model: WorkbookModel): WorkbookModel {
  const sheets = model.sheets.map((sheet) => ({
    ...sheet,
    cells: mapFormulas(sheet.cells, ({ value: _value, type: _type, ...rest }) => rest),
  }));
  return { ...model, sheets };
}

type Cells = WorksheetModel["cells"];

export function mapFormulas(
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
