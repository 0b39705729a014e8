// Lets a page begin at a place, also in the middle of a paragraph or a table.

import { cutColumns } from "../page/print-document";
import { forcedBreaks, placeAtEnd, placeAtTop, withoutSpaceBelow } from "./page-edges";
import type { Place } from "./page-end";
import { splitAt } from "./split-at";
import { splitBefore } from "./split-before";

export const columns = `[style^="column-count"]`;

/** Gives what the next page begins with. Text in columns begins new ones there. */
export function breakPage(place: Place): HTMLElement {
  const first = startAt(place);
  const container = first.closest(columns);
  const start = container ? splitBefore(first, container.parentElement!) : first;
  if (start !== first) start.previousElementSibling?.classList.add(cutColumns);
  start.style.breakBefore = "column";
  return start;
}

/** The same for the next column of a page. */
export function breakColumn(place: Place): void {
  startAt(place).style.breakBefore = "column";
}

function startAt(place: Place): HTMLElement {
  const first = splitAt(place);
  if (forcedBreaks(first).length === 0) endRow(first);
  placeAtTop(first);
  return first;
}

/** Columns end at each page break, also at one within a list. */
export function endColumnsAtBreaks(content: HTMLElement): void {
  for (const pageBreak of content.querySelectorAll<HTMLElement>(
    `${columns} .page-break:not(td *, th *)`,
  ))
    splitBefore(pageBreak, content).before(pageBreak);
}

/** What a row has below its text would go on alone over the page that the next one is to begin. */
function endRow({ previousElementSibling: before }: HTMLElement) {
  if (!(before instanceof HTMLTableElement)) return;
  for (const cell of [...before.rows].at(-1)!.cells) placeAtEnd(cell);
}

/** Lets a block begin on a page that is too low for all of it. False if it could already. */
export function allowBreak(block: HTMLElement): boolean {
  const rows = block instanceof HTMLTableRowElement ? rowsDownFrom(block) : [];
  // Browsers move a row whose text has room and only the space below it has none.
  const hadSpace = rows.flatMap(({ cells }) => [...cells]).filter(withoutSpaceBelow);
  const stayedWhole = [block, ...rows].filter(breakInside);
  return hadSpace.length > 0 || stayedWhole.length > 0;
}

/** With those down to which its cells reach. */
function rowsDownFrom(row: HTMLTableRowElement): HTMLTableRowElement[] {
  const rows = [...row.closest("table")!.tBodies[0]!.rows];
  const count = Math.max(...Array.from(row.cells, ({ rowSpan }) => rowSpan));
  return rows.slice(rows.indexOf(row), rows.indexOf(row) + count);
}

/** Also in its first blocks. */
function breakInside(block: HTMLElement): boolean {
  let isNew = false;
  let first: Element | null = block;
  for (; first instanceof HTMLElement; first = first.firstElementChild) {
    if (first instanceof HTMLTableElement) first = first.rows[0]!;
    if (first.tagName === "FIGURE") return isNew;
    if (getComputedStyle(first).breakInside !== "avoid") continue;
    (first as HTMLElement).style.breakInside = "auto";
    isNew = true;
  }
  return isNew;
}

/**
 * Makes the heading of a table its first rows, so that further pages have none. False without one.
 */
export function endHeading(table: HTMLTableElement | null): boolean {
  if (!table?.tHead) return false;
  table.tBodies[0]!.prepend(...table.tHead.rows);
  table.tHead.remove();
  return true;
}
