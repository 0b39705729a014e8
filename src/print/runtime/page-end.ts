// Finds what comes first behind a page, and lets the next page begin with it.

import { splitRow, splitTable } from "./split-table";

const columns = `[style^="column-count"]`;

/** Before a block, or within the text of one. A row that is cut has a place in each cell. */
export type Place =
  | { block: HTMLElement; text?: { node: Node; offset: number } }
  | { block: HTMLElement; cells: Place[] };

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

/** Nothing for a picture, which can't be cut at a place. */
function placeWithin(block: HTMLElement, isBeyond: IsBeyond): Place | undefined {
  if (/^(P|H[1-6]|PRE)$/.test(block.tagName)) {
    const text = textBeyond(block, isBeyond);
    return text && { block, text };
  }
  if (block instanceof HTMLTableElement) return firstBeyond(block.rows, isBeyond);
  if (!(block instanceof HTMLTableRowElement)) return firstBeyond(block.children, isBeyond);
  const cells = [...block.cells].flatMap((cell) => firstBeyond(cell.children, isBeyond) ?? []);
  return cells.length > 0 ? { block, cells } : undefined;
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

/** Gives the element that the next page begins with. */
export function breakPage(place: Place): HTMLElement {
  const hasColumns = place.block.closest(columns) !== null;
  if ("cells" in place) {
    if (!hasColumns) return place.cells.map(breakPage)[0]!;
    const row = splitRow(place.block as HTMLTableRowElement, place.cells.map(rangeFrom));
    return breakPage({ block: row });
  }
  const { block, text } = place;
  let next = text ? splitBlock(block, text) : block;
  if (!text && breaksItself(next)) return next;
  withoutTopMargin(next);
  if (!hasColumns) {
    next.style.breakBefore = "column";
    return next;
  }
  if (next instanceof HTMLTableRowElement) next = splitTable(next);
  const pageBreak = document.createElement("div");
  pageBreak.className = "page-break";
  next.before(pageBreak);
  return pageBreak;
}

function rangeFrom(place: Place): Range {
  const range = document.createRange();
  if ("cells" in place || !place.text) range.setStartBefore(place.block);
  else if (place.text.node instanceof Text) range.setStart(place.text.node, place.text.offset);
  else range.setStartBefore(place.text.node);
  return range;
}

/** Whether blocks stand below one another in it, and not text or the cells of a table. */
export function holdsBlocks(element: Element): boolean {
  return /^(UL|OL|LI|BLOCKQUOTE|SECTION|DIV)$/.test(element.tagName);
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

/** It was not the last one. A blank at its end would now count as a part of the line. */
function justifyLastLine(block: HTMLElement) {
  const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  let last: Text | undefined;
  while (texts.nextNode()) last = texts.currentNode as Text;
  if (last) last.data = last.data.replace(/ +$/, "");
  block.style.textAlignLast = "justify";
}
