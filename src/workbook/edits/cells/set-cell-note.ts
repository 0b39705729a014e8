// Sets or removes the note of a cell.

import { cellName, isOnGrid, parseCellRef } from "../../../formula/cell-address";
import { validateCellNote } from "../../model/cell-note";
import type { CellNote, WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { withSheet } from "../with-sheet";

/** Without a note, the one that is there goes; the cell stays stored, even when it is blank. */
export function setCellNote(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  note?: CellNote,
): WorkbookModel {
  validateCellNote(note);
  const cell = parseCellRef(address);
  if (!model.sheets[sheetIndex] || !cell || !isOnGrid(cell))
    throw new Error("Choose a worksheet cell.");
  const id = cellName(cell.row, cell.col);
  return withSheet(model, sheetIndex, (sheet) => {
    const { note: _, ...rest }: WorksheetCell = sheet.cells[id] ?? { value: "" };
    const trimmed = note && { note: { author: note.author.trim(), text: note.text.trim() } };
    return { ...sheet, cells: { ...sheet.cells, [id]: { ...rest, ...trimmed } } };
  });
}
