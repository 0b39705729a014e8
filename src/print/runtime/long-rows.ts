// Rows of a table stay whole. Only one that is longer than a page is cut: it begins where it
// stands, and goes on over the next pages.

import { textHeightProperty } from "../page/print-document";
import { endHeading } from "./break-page";
import { withoutSpaceBelow } from "./page-edges";

/** Longer ones would leave too little of each page for the rows below. */
const mostForHeading = 0.5; // of a page

export function cutLongRows(): void {
  const rows = longRows();
  const shorter = rows.flatMap(shorterCells);
  for (const row of rows) row.style.breakInside = "auto";
  // Where a page has room for the text of such a cell but not for the space below it, browsers
  // would move the whole row to the next one.
  for (const cell of shorter) withoutSpaceBelow(cell);
}

/** Those that don't make the row as long as it is. */
function shorterCells({ cells }: HTMLTableRowElement): HTMLTableCellElement[] {
  const ends = Array.from(cells, ({ lastElementChild: last }) =>
    last instanceof HTMLElement ? last.offsetTop + last.offsetHeight : 0,
  );
  const longest = Math.max(...ends);
  return Array.from(cells).filter((_, i) => ends[i]! < longest);
}

function longRows(): HTMLTableRowElement[] {
  const tables = [...document.querySelectorAll<HTMLTableElement>("table:not(.sheet)")];
  const look = getComputedStyle(document.documentElement);
  const pageHeight = Number.parseFloat(look.getPropertyValue(textHeightProperty));
  return tables.flatMap((table) => {
    const heading = table.tHead ? heightOf(table.tHead) : 0;
    const isRepeated = heading < pageHeight * mostForHeading;
    if (!isRepeated) endHeading(table);
    const room = pageHeight - (isRepeated ? heading : 0);
    return Array.from(table.rows).filter((row) => heightOf(row) > room);
  });
}

/** Of all parts, where pages are shown already. */
function heightOf(element: Element): number {
  return Array.from(element.getClientRects()).reduce((sum, { height }) => sum + height, 0);
}
