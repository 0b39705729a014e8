// The space around text where a page begins and ends.

import { holdsBlocks } from "./page-end";

/**
 * For the block that a page begins with. Its own break has been made then. A margin at the top of
 * a page vanishes, but not behind a forced break.
 */
export function placeAtTop(block: HTMLElement): void {
  const forced = forcedBreaks(block);
  for (const each of forced) each.style.breakBefore = "auto";
  if (forced.length === 0) withoutTopMargin(block);
}

/** What begins a page by itself: the block, and the first in it or in its cells. */
export function forcedBreaks(block: HTMLElement): HTMLElement[] {
  const isForced = getComputedStyle(block).breakBefore === "column";
  return [...(isForced ? [block] : []), ...firstWithin(block).flatMap(forcedBreaks)];
}

function firstWithin(block: HTMLElement): HTMLElement[] {
  if (block instanceof HTMLTableElement) return [block.tBodies[0]!.rows[0]!];
  if (block instanceof HTMLTableRowElement) return [...block.cells];
  const first = (holdsBlocks(block) || block.matches("td, th")) && block.firstElementChild;
  return first ? [first as HTMLElement] : [];
}

function withoutTopMargin(block: HTMLElement) {
  block.style.marginTop = "0";
  const first = holdsBlocks(block) && block.firstElementChild;
  if (first) withoutTopMargin(first as HTMLElement);
}

/** For what a page ends with. Its last text needn't stay with the next one any more. */
export function placeAtEnd(cell: HTMLTableCellElement): void {
  withoutSpaceBelow(cell);
  for (const block of lastWithin(cell)) block.style.breakAfter = "auto";
}

/**
 * Its last text reaches down to its end then, also when that stands in a list, and takes the place
 * of the borders: the cell has room wherever its text has. False if it did.
 */
export function withoutSpaceBelow(cell: HTMLTableCellElement): boolean {
  const { borderTopWidth, borderBottomWidth } = getComputedStyle(cell);
  const margin = `${-Number.parseFloat(borderTopWidth) - Number.parseFloat(borderBottomWidth)}px`;
  const spaced = lastWithin(cell).filter(({ style }) => style.marginBottom !== margin);
  for (const { style } of spaced) style.marginBottom = margin;
  return spaced.length > 0;
}

function lastWithin({ lastElementChild: last }: Element): HTMLElement[] {
  if (!(last instanceof HTMLElement)) return [];
  return [last, ...(holdsBlocks(last) ? lastWithin(last) : [])];
}
