// Formats, notes and sizes change no result. After such an edit, and on another worksheet,
// what was calculated before serves again.

import { entryNames } from "../core/model/entry-names";
import type { WorkbookModel, WorksheetModel } from "../workbook/model/workbook-model";

/** Whether every formula surely gives the same in both. */
export function calculatesAlike(one: WorkbookModel, other: WorkbookModel): boolean {
  return (
    one === other ||
    (one.date1904 === other.date1904 &&
      one.namedRanges === other.namedRanges &&
      one.sheets.length === other.sheets.length &&
      one.sheets.every((sheet, index) => holdsTheSame(sheet, other.sheets[index]!)))
  );
}

function holdsTheSame(one: WorksheetModel, other: WorksheetModel): boolean {
  return (
    one === other ||
    (one.name === other.name &&
      one.tables === other.tables &&
      one.autoFilter === other.autoFilter &&
      (one.cells === other.cells ||
        (hasContentsOf(one.cells, other.cells) && hasContentsOf(other.cells, one.cells))))
  );
}

type Cells = WorksheetModel["cells"];

function hasContentsOf(cells: Cells, others: Cells): boolean {
  for (const address of entryNames(others)) {
    const cell = cells[address];
    const other = others[address];
    if (cell === other) continue;
    const isSame =
      cell?.value === other?.value &&
      cell?.formula === other?.formula &&
      cell?.type === other?.type;
    if (!isSame) return false;
  }
  return true;
}
