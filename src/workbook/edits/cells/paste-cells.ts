// Pastes rows of texts or copied cells from the active cell on, as if each were typed.
// Either all of it fits, or nothing changes.

import { lastGridRow } from "../../../core/model/cell-address";
import { cellName, isOnGrid, parseCellRef } from "../../../formula/cell-address";
import { shift1904 } from "../../../functions/dates/date-serials";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { type CellReader, rowPassesFilter } from "../../rules/filter";
import { clipboardRows } from "./clipboard-text";
import { parseCellInput } from "./cell-input";
import { type CopiedCell, mostPastedCells, withShiftedDay } from "./copied-cells";
import { withEnteredCells } from "./entered-cells";
import { checkHiddenCells } from "./merged-cells";
import type { Typing } from "./typed-value";
import { emptiedCell } from "./with-cells";

const longestPaste = 1_000_000; // characters

/** Gives the new cell in the place of an old one. */
type Entry = (before: WorksheetCell | undefined) => WorksheetCell;

type Pasted = {
  text: string;
  /** Those that were copied here, if the clipboard has any. They come before the text. */
  cells?: CopiedCell[][] | undefined;
  /** Gives a cell's calculated value. */
  read: CellReader;
};

/** Rows that the filter hides stay as they are: the next ones that show take the cells. */
export function pasteCells(
  model: WorkbookModel,
  sheetIndex: number,
  address: string,
  { text, cells, read }: Pasted,
): WorkbookModel {
  if ((cells ? copiedLength(cells) : text.length) > longestPaste)
    throw new Error("Paste is limited to one million characters.");
  const active = parseCellRef(address);
  if (!active || !isOnGrid(active)) throw new Error("Select a cell first.");
  const rows = cells ? copiedRows(cells, model) : typedRows(text, model);
  if (rows.reduce((count, row) => count + row.length, 0) > mostPastedCells)
    throw new Error("Paste up to 10,000 cells at once.");

  const sheet = model.sheets[sheetIndex];
  if (!sheet) throw new Error("Choose a worksheet.");
  const changed = new Map<string, WorksheetCell>();
  let row = active.row;
  for (const entries of rows) {
    while (row <= lastGridRow && !rowPassesFilter(sheet, row, read)) row += 1;
    entries.forEach((entry, right) => {
      const cell = { row, col: active.col + right };
      if (!isOnGrid(cell)) throw new Error("Paste exceeds worksheet boundaries.");
      const id = cellName(cell.row, cell.col);
      changed.set(id, entry(sheet.cells[id]));
    });
    row += 1;
  }
  checkHiddenCells(sheet, changed);
  return withEnteredCells(model, sheetIndex, changed);
}

function typedRows(text: string, typing: Typing): Entry[][] {
  return clipboardRows(text).map((row) =>
    row.map(
      (field): Entry =>
        (before) =>
          parseCellInput(field, before, typing),
    ),
  );
}

function copiedRows(cells: CopiedCell[][], { date1904 }: WorkbookModel): Entry[][] {
  return cells.map((row) =>
    row.map((cell) => copiedEntry(date1904 ? withShiftedDay(cell, -shift1904) : cell)),
  );
}

/** A blank cell leaves the format alone. Any other brings its own number format. */
function copiedEntry({ value, type, format: numberFormat }: CopiedCell): Entry {
  return (before) => {
    const { format, ...rest } = emptiedCell(before);
    if (value === undefined) return emptiedCell(before);
    const { numberFormat: _category, formatCode: _code, ...look } = format ?? {};
    const copied = { ...look, ...numberFormat };
    return {
      ...rest,
      ...(Object.keys(copied).length > 0 && { format: copied }),
      value,
      ...(type && { type }),
    };
  };
}

/** As long as the same values would be as plain text. */
function copiedLength(rows: CopiedCell[][]): number {
  return rows.flat().reduce((length, { value = "" }) => length + String(value).length + 1, 0);
}
