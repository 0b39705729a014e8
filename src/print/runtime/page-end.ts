// Finds what comes first behind a page.

import { coveredRows, type CoveringCell } from "./merged-cells";

/** Before a block, or within the text of one. */
export type Place =
  { block: HTMLElement; text?: { node: Node; offset: number }; cells?: undefined } | TablePlace;

/** The row that comes first behind the page, or goes on there. */
export type TablePlace = {
  block: HTMLTableRowElement;
  text?: undefined;
  isCut: boolean;
  cells: Place[]; // in each that begins before the end of the page and goes on behind it
};

type IsBeyond = (rectangle: DOMRect) => boolean;

/** Among blocks that are laid out. Nothing when all of them stand before the end of the page. */
export function firstBeyond(blocks: Iterable<Element>, isBeyond: IsBeyond): Place | undefined {
  for (const block of blocks as Iterable<HTMLElement>) {
    const parts = block.getClientRects();
    if (parts.length === 0) continue;
    if (isBeyond(parts[0]!)) return { block };
    const place = isBeyond(parts[parts.length - 1]!) && placeWithin(block, isBeyond);
    if (place) return place;
  }
  return undefined;
}

/** A picture can't be cut at a place: it goes on as a whole, if at all. */
function placeWithin(block: HTMLElement, isBeyond: IsBeyond): Place | undefined {
  if (/^(P|H[1-6]|PRE)$/.test(block.tagName)) {
    const text = textBeyond(block, isBeyond);
    return text && { block, text };
  }
  if (block instanceof HTMLTableElement) return placeInTable(block, isBeyond);
  const within = firstBeyond(block.children, isBeyond);
  return within && block.tagName === "FIGURE" ? { block } : within;
}

function placeInTable(table: HTMLTableElement, isBeyond: IsBeyond): Place | undefined {
  const placesIn = (cells: readonly CoveringCell[]) =>
    cells.flatMap(({ cell }) => firstBeyond(cell.children, isBeyond) ?? []);
  for (const { row, cells } of coveredRows(table)) {
    const [first] = row.getClientRects();
    if (!first) continue;
    const isLaterRow = isBeyond(first);
    // Merged cells may go on although the row ends on the page: a later one is cut then.
    if (!isLaterRow && placesIn(cells.filter(({ rows }) => rows === 1)).length === 0) continue;
    const places = placesIn(cells);
    const merged = places.filter(({ block }) => !row.contains(block));
    if (isLaterRow || isWhole(row, places)) return { block: row, isCut: false, cells: merged };
    return { block: row, isCut: true, cells: places };
  }
  return undefined;
}

/** Only the upper border of the row stands before. */
function isWhole({ cells }: HTMLTableRowElement, places: readonly Place[]): boolean {
  return Array.from(cells).every(({ firstElementChild: first }) => {
    return !first || places.some((place) => isStartOf(first as HTMLElement, place));
  });
}

/** The first letter of the first line beyond. */
export function textBeyond(block: HTMLElement, isBeyond: IsBeyond) {
  const range = document.createRange();
  const nodes = document.createTreeWalker(block, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    if (node instanceof HTMLBRElement) {
      const line = node.getClientRects()[0];
      if (line && isBeyond(line)) return { node, offset: 0 };
    }
    if (!(node instanceof Text)) continue;
    range.selectNodeContents(node);
    const last = [...range.getClientRects()].at(-1);
    if (!last || !isBeyond(last)) continue;
    return { node, offset: firstOffset(node, isBeyond) };
  }
  return undefined;
}

function firstOffset(text: Text, isBeyond: IsBeyond): number {
  const range = document.createRange();
  let before = 0;
  let beyond = text.length;
  while (before < beyond) {
    const middle = (before + beyond) >> 1;
    range.setStart(text, before);
    range.setEnd(text, middle + 1);
    const last = [...range.getClientRects()].at(-1);
    if (last && isBeyond(last)) beyond = middle;
    else before = middle + 1;
  }
  return before;
}

/** Whether nothing of the block stands before the place. */
export function isStartOf(block: HTMLElement, place: Place): boolean {
  const isWithin = place.text || (place.cells && place.isCut);
  return !isWithin && firstBlock(place.block) === firstBlock(block);
}

/** Which holds no others. Of a table it is a row below the heading. */
export function firstBlock(block: HTMLElement): HTMLElement {
  if (block instanceof HTMLTableElement) return block.tBodies[0]!.rows[0]!;
  const first = holdsBlocks(block) && block.firstElementChild;
  return first ? firstBlock(first as HTMLElement) : block;
}

/** Whether blocks stand below one another in it, and not text or the cells of a table. */
export function holdsBlocks(element: Element): boolean {
  return /^(UL|OL|LI|BLOCKQUOTE|SECTION|DIV)$/.test(element.tagName);
}
