// Rows of a table stay whole. Only one that is longer than a page is cut: it begins where it
// stands, and goes on over the next pages.

import { textHeightProperty } from "../page/print-document";

export function cutLongRows(): void {
  const tables = [...document.querySelectorAll<HTMLTableElement>("table:not(.sheet)")];
  if (tables.length === 0) return;
  const look = getComputedStyle(document.documentElement);
  const pageHeight = Number.parseFloat(look.getPropertyValue(textHeightProperty));
  const longRows = tables.flatMap(({ tHead, rows }) => {
    const room = pageHeight - (tHead ? heightOf(tHead) : 0); // its heading stands on each page
    return Array.from(rows).filter((row) => heightOf(row) > room);
  });
  for (const row of longRows) row.style.breakInside = "auto";
}

/** Of all parts, where pages are shown already. */
function heightOf(element: Element): number {
  return Array.from(element.getClientRects()).reduce((sum, { height }) => sum + height, 0);
}
