// Lays the cells of a table out on its column grid. Every reader and writer of
// tables asks here where a cell stands, so that spans mean the same everywhere.

import type { CellNode, TableNode } from "../model/rich-document";

export const mostColumns = 50;
const mostRows = 5_000;

type TableGridLayout = {
  columns: number; // the same for every row
  rows: TableGridEntry[][]; // the cells that occupy each row, in column order
};

export type TableGridEntry = {
  cell: CellNode;
  column: number; // from 0
  colspan: number;
  rowspan: number;
  firstRow: number; // from 0
  endRow: number; // the first row that the cell no longer covers
  continuation: boolean; // the cell began in a row above
};

const layouts = new WeakMap<object, TableGridLayout>();

/** Tables never change in place, so each is laid out once. */
export function documentTableGridLayout(table: TableNode): TableGridLayout {
  const known = layouts.get(table);
  if (known) return known;
  const layout = layOut(table.content);
  layouts.set(table, layout);
  return layout;
}

export function documentTableColumnCount(table: TableNode): number {
  return documentTableGridLayout(table).columns;
}

// This is also the check of a table that nobody has checked before, hence the
// distrust of every record.
function layOut(tableRows: unknown): TableGridLayout {
  if (!Array.isArray(tableRows) || tableRows.length < 1 || tableRows.length > mostRows)
    throw new Error("Use a rectangular table with 1–5,000 rows and at most 50 columns.");

  const slots: (TableGridEntry | undefined)[] = new Array(mostColumns).fill(undefined);
  let columns = 0;
  const rows = tableRows.map((row, rowIndex) => {
    for (let column = 0; column < mostColumns; column += 1)
      if (slots[column] && slots[column]!.endRow <= rowIndex) slots[column] = undefined;

    let cursor = 0;
    for (const cell of rowCells(row)) {
      while (cursor < mostColumns && slots[cursor]) cursor += 1;
      const entry = placeCell(cell, cursor, rowIndex, tableRows.length);
      cursor += entry.colspan;
      if (cursor > mostColumns || slots.slice(entry.column, cursor).some(Boolean))
        throw new Error("Table cells overlap or exceed 50 columns.");
      slots.fill(entry, entry.column, cursor);
    }

    const width = slots.findLastIndex(Boolean) + 1;
    if (rowIndex === 0) columns = width;
    if (width === 0 || width !== columns || slots.slice(0, width).some((entry) => !entry))
      throw new Error("Table rows must cover the same columns without gaps.");
    return rowEntries(slots.slice(0, width) as TableGridEntry[], rowIndex);
  });
  return { columns, rows };
}

function rowCells(row: { type?: unknown; content?: unknown } | null): unknown[] {
  const content = row?.content ?? [];
  if (row?.type !== "tableRow" || !Array.isArray(content)) throw new Error("Invalid table row.");
  return content;
}

function placeCell(
  value: unknown,
  column: number,
  firstRow: number,
  rowCount: number,
): TableGridEntry {
  const cell = value as CellNode | null;
  if (cell?.type !== "tableCell" && cell?.type !== "tableHeader")
    throw new Error("Invalid table cell.");
  const colspan = cell.attrs?.colspan ?? 1;
  const rowspan = cell.attrs?.rowspan ?? 1;
  const endRow = firstRow + rowspan;
  if (!isSpan(colspan) || !isSpan(rowspan) || endRow > rowCount)
    throw new Error("Invalid table span.");
  return { cell, column, colspan, rowspan, firstRow, endRow, continuation: false };
}

export function isSpan(value: unknown): boolean {
  return Number.isInteger(value) && (value as number) >= 1 && (value as number) <= mostColumns;
}

function rowEntries(slots: TableGridEntry[], rowIndex: number): TableGridEntry[] {
  return slots
    .filter((entry, column) => entry !== slots[column - 1])
    .map((entry) => (entry.firstRow === rowIndex ? entry : { ...entry, continuation: true }));
}
