// The formulas of an imported workbook bring their last results along. That is more than the
// formulas alone, as our own workbooks have them, so a large one would fit before an export and
// not after it.

import { entryNames, rememberEntryNames } from "../../core/model/entry-names";
import type { Steps } from "../../core/model/steps";
import type { WorkbookModel, WorksheetCell } from "../model/workbook-model";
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

/** Those of all formulas, or of some cells of each worksheet. */
export function withoutResults(
  model: WorkbookModel,
  some?: readonly (readonly string[])[],
): WorkbookModel {
  return {
    ...model,
    sheets: model.sheets.map((sheet, at) => {
      const cells: Record<string, WorksheetCell> = {};
      const addresses = entryNames(sheet.cells);
      const dropped = new Set(some?.[at] ?? addresses);
      for (const address of addresses) {
        const cell = sheet.cells[address]!;
        cells[address] = dropped.has(address) ? withoutResult(cell) : cell;
      }
      rememberEntryNames(cells, addresses);
      return { ...sheet, cells };
    }),
  };
}

function withoutResult(cell: WorksheetCell): WorksheetCell {
  if (!cell.formula) return cell;
  const { value: _value, type: _type, ...rest } = cell;
  return rest;
}
