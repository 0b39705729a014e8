// Cuts a table in two. In text of several columns no row can begin a new page, so that the
// break has to stand between two tables.

import { fixColumns } from "./long-table";

/** The rows from this one on become a table of their own behind the other. */
export function splitTable(row: HTMLTableRowElement): HTMLTableElement {
  const table = row.closest("table")!;
  fixColumns(table);
  continueSpans(table, row);
  const rest = table.cloneNode() as HTMLTableElement;
  const columns = table.querySelector("colgroup");
  if (columns) rest.append(columns.cloneNode(true));
  if (table.tHead) rest.append(table.tHead.cloneNode(true));
  const body = rest.createTBody();
  for (let next: Element | null = row; next;) {
    const following: Element | null = next.nextElementSibling;
    body.append(next);
    next = following;
  }
  table.after(rest);
  return rest;
}

/** From each place on, the content of the cells becomes a row of its own behind the other. */
export function splitRow(row: HTMLTableRowElement, places: readonly Range[]): HTMLTableRowElement {
  row.style.breakInside = "auto"; // else columns don't become equally long
  const rest = row.cloneNode() as HTMLTableRowElement;
  for (const cell of row.cells) {
    const next = cell.cloneNode() as HTMLTableCellElement;
    const place = places.find(({ startContainer }) => cell.contains(startContainer));
    place?.setEnd(cell, cell.childNodes.length);
    if (place) next.append(place.extractContents());
    cell.rowSpan = 1;
    rest.append(next);
  }
  row.after(rest);
  return rest;
}

/** A merged cell, and the rows that it still covers. */
type Span = { cell: HTMLTableCellElement; column: number; rows: number };

/** Merged cells that reach down to the row end before it and go on there, without their text. */
function continueSpans(table: HTMLTableElement, row: HTMLTableRowElement) {
  let spans: Span[] = [];
  for (const before of table.rows) {
    const placed = placedCells(before, spans);
    if (before === row) {
      for (const { cell, column, rows } of spans) {
        const next = cell.cloneNode() as HTMLTableCellElement;
        next.rowSpan = rows;
        cell.rowSpan -= rows;
        const behind = placed.find((other) => other.column > column);
        row.insertBefore(next, behind?.cell ?? null);
      }
      return;
    }
    spans = [...spans, ...placed]
      .map((span) => ({ ...span, rows: span.rows - 1 }))
      .filter(({ rows }) => rows > 0);
  }
}

function placedCells(row: HTMLTableRowElement, spans: readonly Span[]): Span[] {
  const covers =
    (column: number) =>
    ({ cell, column: first }: Span) =>
      first <= column && column < first + cell.colSpan;
  let column = 0;
  return Array.from(row.cells, (cell) => {
    while (spans.some(covers(column))) column += 1;
    const placed = { cell, column, rows: cell.rowSpan };
    column += cell.colSpan;
    return placed;
  });
}
