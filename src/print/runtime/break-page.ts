// Lets a page begin at a place, also in the middle of a paragraph or a table.

import { holdsBlocks, type Place } from "./page-end";
import { splitRow, splitTable } from "./split-table";
import { repeatHeading } from "./table-heading";

export const columns = `[style^="column-count"]`;

/** Gives what the next page begins with: one element, or one for each cell of a cut row. */
export function breakPage(place: Place): HTMLElement[] {
  const hasColumns = place.block.closest(columns) !== null;
  if ("cells" in place) {
    if (!hasColumns) return place.cells.flatMap(breakPage);
    const row = splitRow(place.block as HTMLTableRowElement, place.cells.map(rangeFrom));
    return breakPage({ block: row });
  }
  const { block, text } = place;
  let next = text ? splitBlock(block, text) : block;
  if (!text && breaksItself(next)) return [next];
  endCutRow(next);
  if (!hasColumns && next instanceof HTMLTableRowElement) next = repeatHeading(next);
  withoutTopMargin(next);
  if (!hasColumns) {
    next.style.breakBefore = "column";
    return [next];
  }
  if (next instanceof HTMLTableRowElement) next = splitTable(next);
  const pageBreak = document.createElement("div");
  pageBreak.className = "page-break";
  next.before(pageBreak);
  return [pageBreak];
}

/**
 * Cuts text at the place, and gives what stands behind it: one block, or one for each cell. None
 * that begins a page or column already.
 */
export function beginBlocks(place: Place): HTMLElement[] {
  if ("cells" in place) return place.cells.flatMap(beginBlocks);
  if (!place.text && breaksItself(place.block)) return [];
  const next = place.text ? splitBlock(place.block, place.text) : place.block;
  withoutTopMargin(next);
  return [next];
}

/** What such a row has below its text would go on alone over the page that the next one is to begin. */
function endCutRow({ previousElementSibling: before }: HTMLElement) {
  const row = before instanceof HTMLTableElement ? [...before.rows].at(-1) : before;
  if (!(row instanceof HTMLTableRowElement)) return;
  const isCut = row.getClientRects().length > 1;
  for (const cell of row.cells) {
    withoutSpaceBelow(cell);
    if (isCut) cell.style.borderBottomStyle = "hidden";
  }
}

function rangeFrom(place: Place): Range {
  const range = document.createRange();
  if ("cells" in place || !place.text) range.setStartBefore(place.block);
  else if (place.text.node instanceof Text) range.setStart(place.text.node, place.text.offset);
  else range.setStartBefore(place.text.node);
  return range;
}

/** Also when its first block does. */
function breaksItself(block: Element): boolean {
  if (getComputedStyle(block).breakBefore === "column") return true;
  const first = holdsBlocks(block) && block.firstElementChild;
  return first ? breaksItself(first) : false;
}

/** Lets a block begin on a page that is too low for all of it. False if it could already. */
export function allowBreak(block: HTMLElement): boolean {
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

/** At the top of a page it vanishes by itself, but not behind a forced break. */
function withoutTopMargin(block: HTMLElement) {
  block.style.marginTop = "0";
  const first = holdsBlocks(block) && block.firstElementChild;
  if (first) withoutTopMargin(first as HTMLElement);
}

/** Its last text reaches down to its end then, also when that stands in a list. */
export function withoutSpaceBelow({ lastElementChild: last }: Element): void {
  if (!(last instanceof HTMLElement)) return;
  last.style.marginBottom = "0";
  if (holdsBlocks(last)) withoutSpaceBelow(last);
}

/** Lines before the place stay in the block; the rest goes into a new one behind it. */
export function splitBlock(
  block: HTMLElement,
  { node, offset }: { node: Node; offset: number },
): HTMLElement {
  const rest = rangeFrom({ block, text: { node, offset } });
  rest.setEnd(block, block.childNodes.length);
  const next = block.cloneNode() as HTMLElement;
  next.removeAttribute("id");
  next.append(rest.extractContents());
  next.style.textIndent = "0";
  block.style.marginBottom = "0";
  if (getComputedStyle(block).textAlign === "justify") justifyLastLine(block);
  block.after(next);
  return next;
}

/** It was not the last one, unless a line break ended it. */
function justifyLastLine(block: HTMLElement) {
  const nodes = document.createTreeWalker(block, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  let last: Text | HTMLBRElement | undefined;
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    if (node instanceof HTMLBRElement || (node instanceof Text && node.data !== "")) last = node;
  }
  if (!(last instanceof Text) || last.data.endsWith("\n")) return;
  last.data = last.data.replace(/ +$/, ""); // a blank at the end would count as a part of it
  block.style.textAlignLast = "justify";
}
