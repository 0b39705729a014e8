// Which cells of a table stand beside one another, also where they are merged down.

export type CoveringCell = {
  cell: HTMLTableCellElement;
  column: number;
  rows: number; // that it still covers, with this one
};

/** Each row below the heading, with its own cells and those that reach down to it. */
export function* coveredRows(
  table: HTMLTableElement,
): Iterable<{ row: HTMLTableRowElement; cells: CoveringCell[] }> {
  let above: CoveringCell[] = [];
  for (const row of table.tBodies[0]!.rows) {
    const cells = [...above, ...placedCells(row, above)];
    yield { row, cells };
    above = cells.map((each) => ({ ...each, rows: each.rows - 1 })).filter(({ rows }) => rows > 0);
  }
}

function placedCells(row: HTMLTableRowElement, above: readonly CoveringCell[]): CoveringCell[] {
  const covers =
    (column: number) =>
    ({ cell, column: first }: CoveringCell) =>
      first <= column && column < first + cell.colSpan;
  let column = 0;
  return Array.from(row.cells, (cell) => {
    while (above.some(covers(column))) column += 1;
    const placed = { cell, column, rows: cell.rowSpan };
    column += cell.colSpan;
    return placed;
  });
}
