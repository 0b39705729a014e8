// An imported formula brings its last result along. That is more than the formula alone, as
// our own workbooks have it, so a large one would fit before an export and not after it.

import { allAtOnce } from "../../../core/model/steps";
import { sizeSteps } from "../../../workbook/gate/model-size";
import type { WorkbookModel, WorksheetCell } from "../../../workbook/model/workbook-model";
import { largestModel, type CheckedCells } from "../../../workbook/validate-workbook";

/** Drops the results of a workbook that has no room for them: they are calculated anyway. */
export function withoutSpareResults(model: WorkbookModel, { sizes }: CheckedCells): WorkbookModel {
  if (allAtOnce(sizeSteps(model, sizes)).bytes <= largestModel) return model;
  return {
    ...model,
    sheets: model.sheets.map((sheet) => {
      const cells: Record<string, WorksheetCell> = {};
      for (const address in sheet.cells) cells[address] = withoutResult(sheet.cells[address]!);
      return { ...sheet, cells };
    }),
  };
}

function withoutResult(cell: WorksheetCell): WorksheetCell {
  if (!cell.formula) return cell;
  const { value: _value, type: _type, ...rest } = cell;
  return rest;
}
