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
