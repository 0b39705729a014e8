// Gives a workbook with some cells of one worksheet changed. Everything else is shared.

import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { withSheet } from "../with-sheet";

/** By address. A cell that holds nothing at all, or none, is not stored any more. */
export type ChangedCells = ReadonlyMap<string, WorksheetCell | undefined>;

export function withCells(
  model: WorkbookModel,
  sheetIndex: number,
  changed: ChangedCells,
): WorkbookModel {
  return withSheet(model, sheetIndex, (sheet) => {
    const cells = { ...sheet.cells };
    for (const [address, cell] of changed)
      if (cell && Object.keys(cell).length > 0) cells[address] = cell;
      else delete cells[address];
    return { ...sheet, cells };
  });
}

/** Whether the cell shows something: a formula always may. */
export function hasContent(cell: WorksheetCell | undefined): boolean {
  return !!cell && (!!cell.formula || (cell.value !== undefined && cell.value !== ""));
}

/** What is left of a cell when its content is deleted: above all its format and its note. */
export function emptiedCell(cell: WorksheetCell = {}): WorksheetCell {
  const { value: _value, type: _type, formula: _formula, ...rest } = cell;
  return rest;
}
