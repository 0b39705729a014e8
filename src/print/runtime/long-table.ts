// Lets most rows of a long table be hidden while its pages are made.

/** Keeps the columns as wide as they are, whichever rows are there. */
export function fixColumns(table: HTMLTableElement): void {
  if (hasFixedColumns(table)) return;
  table.dataset.tamwickFixed = "true";
  const group = table.querySelector("colgroup") ?? newColumns(table);
  // The parts of a table on several pages are equally wide.
  const width = table.getClientRects()[0]!.width;
  const columns = Array.from(group.children as Iterable<HTMLElement>, (column) => ({
    column,
    width: column.getClientRects()[0]!.width,
  }));
  for (const { column, width } of columns) column.style.width = `${width}px`;
  table.style.width = `${width}px`;
  table.style.tableLayout = "fixed";
}

export const hasFixedColumns = (table: HTMLTableElement) => "tamwickFixed" in table.dataset;

function newColumns(table: HTMLTableElement): HTMLElement {
  const group = document.createElement("colgroup");
  const count = Array.from(table.rows[0]!.cells).reduce((sum, { colSpan }) => sum + colSpan, 0);
  for (let i = 0; i < count; i += 1) group.append(document.createElement("col"));
  table.prepend(group);
  return group;
}

/** The row itself, or the first one before it whose cells reach down to it. */
export function firstConnectedRow(row: HTMLTableRowElement): HTMLTableRowElement {
  let first = row;
  let distance = 0;
  for (let before = previousRow(first); before; before = previousRow(before)) {
    distance += 1;
    if (distance > mostSpannedRows) return first;
    if (!Array.from(before.cells).some(({ rowSpan }) => rowSpan > distance)) continue;
    first = before;
    distance = 0;
  }
  return first;
}

const mostSpannedRows = 50;

const previousRow = (row: Element) => row.previousElementSibling as HTMLTableRowElement | null;
