// Gives a workbook with some cells of one worksheet changed. Everything else is shared.

import { entryNames, rememberChanged, rememberEntryNames } from "../../../core/model/entry-names";
import type { WorkbookModel, WorksheetCell, WorksheetModel } from "../../model/workbook-model";
import { withSheet } from "../with-sheet";

/** By address. A cell that holds nothing at all, or none, is not stored any more. */
export type ChangedCells = ReadonlyMap<string, WorksheetCell | undefined>;

export function withCells(
  model: WorkbookModel,
  sheetIndex: number,
  changed: ChangedCells,
): WorkbookModel {
  return withSheet(model, sheetIndex, (sheet) => {
    // Along their names, thousands of cells are copied in a fifth of the time.
    const addresses = entryNames(sheet.cells);
    const cells: WorksheetModel["cells"] = {};
    let isSameList = true;
    for (const address of addresses) {
      const cell = sheet.cells[address];
      if (cell) cells[address] = cell;
      else isSameList = false;
    }
    for (const [address, cell] of changed) {
      const isStored = cell !== undefined && Object.keys(cell).length > 0;
      isSameList &&= isStored && address in cells;
      if (isStored) cells[address] = cell;
      else delete cells[address];
    }
    if (isSameList) {
      rememberEntryNames(cells, addresses);
      rememberChanged(cells, sheet.cells, [...changed.keys()]);
    }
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
