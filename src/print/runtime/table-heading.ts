// Puts the heading of a table at the top of each page that the table reaches. Browsers do it
// in print, but not in the columns that show the pages on the screen: there it is copied.

import { firstConnectedRow } from "./long-table";
import type { MeasuredPaper } from "./measured-paper";

const copy = "data-tamwick-heading-copy";

/** Gives the row with which the page begins. Between merged cells there is no place for another. */
export function repeatHeading(row: HTMLTableRowElement): HTMLTableRowElement {
  const { tHead } = row.closest("table")!;
  if (!tHead || row.hasAttribute(copy) || firstConnectedRow(row) !== row) return row;
  const copies = Array.from(tHead.rows, (each) => each.cloneNode(true) as HTMLTableRowElement);
  for (const each of copies) {
    each.setAttribute(copy, "");
    for (const target of each.querySelectorAll("[id]")) target.removeAttribute("id");
  }
  row.before(...copies);
  return copies[0]!;
}

/** Where the browser alone has decided on which page a row stands. */
export function repeatHeadings(paper: MeasuredPaper): void {
  for (const table of paper.content.querySelectorAll<HTMLTableElement>("table:has(> thead)")) {
    if (table.closest(`[style^="column-count"], td, th`)) continue;
    let page = lastPage(table.tHead!.rows[0]!);
    for (const row of [...table.tBodies[0]!.rows]) {
      const begins = paper.pageOf(row.getClientRects()[0]!) > page;
      if (begins) repeatHeading(row).style.breakBefore = "column";
      page = lastPage(row);
    }
  }

  function lastPage(row: HTMLTableRowElement): number {
    return paper.pageOf([...row.getClientRects()].at(-1)!);
  }
}

export const hasHeadings = ({ content }: MeasuredPaper) => content.querySelector("thead") !== null;
