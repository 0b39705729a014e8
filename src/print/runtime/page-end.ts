// Finds what comes first behind a page.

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
  // Its heading stands on every page.
  if (block instanceof HTMLTableElement)
    return firstBeyond(
      [...block.tBodies].flatMap(({ rows }) => [...rows]),
      isBeyond,
    );
  if (!(block instanceof HTMLTableRowElement)) return firstBeyond(block.children, isBeyond);
  return placeInRow(block, isBeyond);
}

function placeInRow(row: HTMLTableRowElement, isBeyond: IsBeyond): Place | undefined {
  const filled = Array.from(row.cells).filter(({ children }) => children.length > 0);
  const cells = filled.flatMap((cell) => firstBeyond(cell.children, isBeyond) ?? []);
  // Only the upper border of the row may stand before.
  const begins = (place: Place) =>
    !("cells" in place) &&
    !place.text &&
    place.block.matches("td > :first-child, th > :first-child");
  if (cells.length === filled.length && cells.every(begins)) return { block: row };
  return cells.length > 0 ? { block: row, cells } : undefined;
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

/** Whether blocks stand below one another in it, and not text or the cells of a table. */
export function holdsBlocks(element: Element): boolean {
  return /^(UL|OL|LI|BLOCKQUOTE|SECTION|DIV)$/.test(element.tagName);
}
